import { Markdown, MarkdownLite } from './Markdown.tsx'

/** What the founder answers for. */
export const ExactText = ({ md, lite = false }: { md: string; lite?: boolean }) =>
  lite ? <MarkdownLite exact md={md} /> : <Markdown exact md={md} />
