import type { CreatorInput, CreatorResult } from '../../author/index.ts'
import { writeFiles } from '../../workspace/testing/project.ts'
import type { TurnDeps } from '../turn/turn.ts'

export const TIMING = { authorMs: 5, apiCalls: 1, renders: 0, boards: 0, headMs: 1, midMs: 3, tailMs: 1 }

/** What the author does in one of its turns. */
export type AuthorStep = Partial<CreatorResult> & {
  files?: Record<string, string>
  /** Runs before the files are written. */
  during?: (input: CreatorInput) => unknown
}

/** An author that follows a script, one step a turn. */
export function scriptedAuthor(...steps: AuthorStep[]) {
  const asked: CreatorInput[] = []
  const runAuthor: TurnDeps['runAuthor'] = async (input, { onEvent }) => {
    asked.push(input)
    const { during, files = {}, ...result } = steps.shift() ?? {}
    onEvent({ type: 'status', note: 'Starting native claude Studio author' })
    await during?.(input)
    input.signal?.throwIfAborted()
    writeFiles(input.workspaceRoot, files)
    return {
      message: 'Done.',
      changedPaths: Object.keys(files),
      inputTokens: 10,
      outputTokens: 5,
      costCents: 0,
      warnings: [],
      timing: TIMING,
      ...result,
    }
  }
  return { runAuthor, asked }
}
