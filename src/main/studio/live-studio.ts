// The running studio of every workspace that was asked for: one object of operations each, whoever asks.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import {
  createAuthorRunner,
  createStudioHandlers,
  createThemeAuthor,
  createThemeExtractionService,
  readyStudioModel,
  type StudioHandlers,
} from '@quorvane/studio'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { StudioRuntime } from '../runner/runner-connection.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'

export interface LiveStudio extends StudioRuntime {
  handlersFor(services: StudioServices): StudioHandlers
  /** Who designs for the account where nobody chose. */
  readyModel(services: StudioServices): Promise<string>
}

export function createLiveStudio(runtime: NativeRuntime): LiveStudio {
  const live = new Map<StudioServices, StudioHandlers>()
  const readyModel = ({ accountId }: StudioServices) =>
    runtime.withDeepSeekAccount(accountId, () => readyStudioModel(runtime))

  return {
    handlersFor(services) {
      const known = live.get(services)
      if (known) return known
      // A second object of the same workspace would take the first one's open draft for an interrupted one.
      services.workspaceStore.recoverInterruptedDrafts()
      const { accountId, workspaceSlug } = services
      const workspace = { ...services, themeAuthority: services.themeAuthorityFor(workspaceSlug) }
      const runAuthor = createAuthorRunner(workspace, {
        runtime,
        asAccount: run => runtime.withDeepSeekAccount(accountId, run),
      })
      const extraction = createThemeExtractionService({
        codebases: () => services.host.codebases(workspaceSlug),
        authority: workspace.themeAuthority,
        author: createThemeAuthor({ model: () => readyModel(services), runtime }),
        scratchRoot: path.join(services.workspaceRoot, 'studio/theme-runs'),
        now: () => new Date().toISOString(),
        randomId: randomUUID,
      })
      const handlers = createStudioHandlers({
        workspace,
        extraction,
        runAuthor,
        readyModel: () => readyModel(services),
      })
      live.set(services, handlers)
      return handlers
    },
    readyModel,
    isBusy: () => [...live.values()].some(handlers => handlers.isBusy()),
    async stop() {
      await Promise.all([...live.values()].map(handlers => handlers.stop()))
      for (const services of live.keys()) if (!services.isCurrent()) live.delete(services)
    },
  }
}
