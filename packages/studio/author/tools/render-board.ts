import type { NativeCreatorDeps } from '../creator.ts'
import type { HostTool } from '../runtime.ts'
import { argumentsOf, colorMode, inputSchema, MODE } from './arguments.ts'
import { content, jsonBlock, screenshotBlock } from './content.ts'
import type { RunState } from './run-state.ts'

const DESCRIPTION = `Render a named page as a complete, uncropped board: headings, sections, captions, flow arrows and device chrome, as the founder sees it.
Name a section for a closer view; the whole page is the required final overview.
Returns a screenshot and the scale at which it was taken.`

function boardId(value: unknown, name: string): string {
  if (typeof value !== 'string' || !/^[a-z0-9][a-z0-9-]*$/.test(value)) throw new Error(`Invalid ${name}`)
  return value
}

export const renderBoardTool = (state: RunState, { previewBoard, onEvent }: NativeCreatorDeps): HostTool => ({
  name: 'render_board',
  description: DESCRIPTION,
  readOnly: true,
  inputSchema: inputSchema({ pageId: { type: 'string' }, sectionId: { type: 'string' }, renderMode: MODE }, [
    'pageId',
  ]),
  async invoke(input) {
    const given = argumentsOf(input)
    const pageId = boardId(given.pageId, 'pageId')
    const sectionId = given.sectionId === undefined ? undefined : boardId(given.sectionId, 'sectionId')
    if (!previewBoard) throw new Error('Board rendering is unavailable in this host')
    const renderMode = colorMode(given.renderMode, 'renderMode')
    onEvent({ type: 'status', note: `Reviewing board: ${pageId}` })
    const before = state.now()
    const { screenshot, ...board } = await previewBoard({
      pageId,
      ...(sectionId && { sectionId }),
      ...(renderMode && { renderMode }),
    })
    if (board.ok && screenshot && !sectionId) state.boardsAt.set(pageId, before)
    return content(...(screenshot ? [screenshotBlock(screenshot)] : []), jsonBlock(board))
  },
})
