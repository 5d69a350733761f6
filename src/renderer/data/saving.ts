import { useIsMutating } from '@tanstack/react-query'

/**
 * Whether a document is being saved, also for whoever left meanwhile and came back: nobody types into a text that the
 * answer takes away. Its mutation carries the same `subject` in its `meta`.
 */
export const useSavingOf = (subject: string) =>
  useIsMutating({ predicate: ({ meta }) => meta?.subject === subject }) > 0
