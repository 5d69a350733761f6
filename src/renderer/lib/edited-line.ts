import { formatDateTime } from './dates.ts'

/** Who changed a document last; one without an editor is written from the company's records. */
export const editedLine = ({
  editedBy,
  updatedAt,
}: {
  editedBy: 'agent' | 'founder' | null
  updatedAt: string | null
}) =>
  editedBy && updatedAt
    ? `Edited ${formatDateTime(updatedAt)} by ${editedBy === 'agent' ? 'agent' : 'you'}`
    : 'Built from records'
