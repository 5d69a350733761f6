import { type AuthorRuntime, runNativeCreator } from '../author/index.ts'

/** A theme read takes some five minutes; past this the agent tool hangs. */
const THEME_RUN_TIMEOUT_MS = 20 * 60 * 1000

export interface ThemeTask {
  /** The run's folder, where the author works. */
  root: string
  prompt: string
  guidance: string
  signal: AbortSignal
}

/** Answers with what the author said, and fails with its own message. */
export type ThemeAuthor = (task: ThemeTask) => Promise<string>

export const createThemeAuthor =
  ({ model, runtime }: { model(): Promise<string>; runtime: AuthorRuntime }): ThemeAuthor =>
  async ({ root, prompt, guidance, signal }) => {
    const { message } = await runNativeCreator(
      {
        setId: 'theme',
        workspaceRoot: root,
        instruction: prompt,
        modelId: await model(),
        history: [],
        contextPacket: null,
        tokenContextPacket: '',
        artifactDesignMd: null,
        attended: true,
        signal: AbortSignal.any([signal, AbortSignal.timeout(THEME_RUN_TIMEOUT_MS)]),
      },
      {
        runtime,
        task: { prompt, guidance },
        onEvent: () => {},
        preview: async () => {
          throw new Error('A theme run does not render screens')
        },
      },
    )
    return message
  }
