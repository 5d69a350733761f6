import { calls, type SampleAgent } from '../sample/sample-agent.ts'

interface Page {
  content: string
  nextOffset?: number
}

/** A long answer of a tool, one page after the other as an agent reads it. */
export async function readPages(agent: SampleAgent, sessionId: string, tool: string, input: object) {
  const pages: Page[] = []
  for (let offset: number | undefined = 0; offset !== undefined; offset = pages.at(-1)!.nextOffset) {
    const [page] = await agent.reports(sessionId, calls(tool, { ...input, offset }))
    pages.push(page as Page)
  }
  return { pages, whole: pages.map(page => page.content).join('') }
}
