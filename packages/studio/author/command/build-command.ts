import { devNull } from 'node:os'
import { requireNativeModel, resolveStudioEffort } from '../models.ts'
import { designCraftGuidance } from '../prompt/craft-guidance.ts'
import { claudeCommand } from './claude.ts'
import { codexCommand } from './codex.ts'
import { type CommandRequest, MCP_TOKEN_ENV, type NativeCommand } from './request.ts'

export function buildCommand(request: CommandRequest): NativeCommand {
  const { engine, cliModel } = requireNativeModel(request.modelId)
  const resolved = {
    ...request,
    cliModel,
    guidance: request.guidance ?? designCraftGuidance(request.attended),
    effort: resolveStudioEffort(request.modelId, request.reasoningEffort),
    env: {
      ...request.runtime.safeEnvironment(),
      [MCP_TOKEN_ENV]: request.server.token,
      // The tools themselves look for a repository, and one among imported files could name programs.
      GIT_DIR: devNull,
    },
  }
  return engine === 'codex' ? codexCommand(resolved) : claudeCommand(resolved, engine)
}
