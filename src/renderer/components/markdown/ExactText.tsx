import { Markdown, MarkdownLite } from './Markdown.tsx'

/** What the founder answers for: a page of it that leaves nothing out. */
export const ExactText = ({ md, lite = false }: { md: string; lite?: boolean }) =>
  lite ? <MarkdownLite exact md={md} /> : <Markdown exact md={md} />
