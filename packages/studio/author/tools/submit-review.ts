import path from 'node:path'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { readWorkspacePages } from '../../workspace/pages/page-manifest.ts'
import { changedPathsBetween, sameSnapshot, type WorkspaceSnapshot } from '../../workspace/tree/snapshot.ts'
import type { HostTool } from '../runtime.ts'
import { parseVisualReview, visualReviewJsonSchema } from '../visual-review.ts'
import { argumentsOf, inputSchema } from './arguments.ts'
import type { RunState } from './run-state.ts'

const MISSHAPEN =
  'Review must match the submit_review schema, including its dimension enum and text limits. Use pass with advisory findings, or needs_changes with at least one blocking finding; any unmet constraint requires needs_changes. Keep real findings and constraint checks; correct their fields instead of discarding them.'

const isScreen = (path: string) => path.startsWith('screens/')
const isNote = (file: string) => ['.md', '.txt'].includes(path.extname(file).toLowerCase())

/** Pages whose look this run may have changed and that weren't rendered whole since. */
function pagesOwed(
  { root, before, boardsAt }: RunState,
  now: WorkspaceSnapshot,
  pagesBefore: ReadonlySet<string>,
): WorkspacePage[] {
  const changed = new Set(changedPathsBetween(before, now))
  const isSharedChange = [...changed].some(file => file !== 'pages.json' && !isScreen(file) && !isNote(file))
  return readWorkspacePages(root).filter(page => {
    const isWhole = page.screens.length > 0 && page.screens.every(isScreen)
    const isAffected =
      isSharedChange ||
      !pagesBefore.has(JSON.stringify(page)) ||
      page.screens.some(source => changed.has(source))
    const seenAt = boardsAt.get(page.id)
    return isWhole && isAffected && !(seenAt && sameSnapshot(seenAt, now))
  })
}

function pagesAtStart(root: string): ReadonlySet<string> {
  try {
    return new Set(readWorkspacePages(root).map(page => JSON.stringify(page)))
  } catch {
    return new Set()
  }
}

export function submitReviewTool(state: RunState, canRenderBoards: boolean): HostTool {
  const pagesBefore = pagesAtStart(state.root)
  return {
    name: 'submit_review',
    description:
      'Submit your final visual review, after the last successful render of the finished work. It records your own judgement; it is not human approval.',
    readOnly: true,
    inputSchema: inputSchema({ review: visualReviewJsonSchema }, ['review']),
    async invoke(input) {
      const now = state.now()
      if (!state.renderedAt || !sameSnapshot(state.renderedAt, now))
        throw new Error('Submit review only after a successful screenshot render in this turn.')
      const owed = canRenderBoards ? pagesOwed(state, now, pagesBefore) : []
      if (owed.length)
        throw new Error(
          `Use render_board without sectionId after the final edits to review these complete pages: ${owed.map(({ id }) => id).join(', ')}`,
        )
      const review = parseVisualReview(argumentsOf(input).review)
      if (review.status === 'review_unavailable') throw new Error(MISSHAPEN)
      state.review = { review, at: now }
      return {
        accepted: true,
        status: review.status,
        message: 'Author self-review recorded. Founder approval remains required.',
      }
    },
  }
}
