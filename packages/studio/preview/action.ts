/** One scripted step before a preview takes its evidence. */
export type PreviewAction =
  | { type: 'click'; selector: string }
  | { type: 'fill'; selector: string; value?: string }
  | { type: 'scroll'; selector: string; x?: number; y?: number }
