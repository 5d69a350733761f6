/**
 * What clients get of a file, without its storage key.
 */
export interface MediaRecord {
  id: string
  title: string
  description: string | null
  mimeType: string
  createdAt: string
}
