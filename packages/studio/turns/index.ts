// What the desktop and the design jobs use of the studio's operations.

export type { ImportedTheme, ThemeExtraction } from '../theme-reading/theme-extraction.ts'
export { createStudioHandlers, type StudioHandlers } from './studio-handlers.ts'
export type { StudioWorkspace } from './studio-workspace.ts'
export { type AuthorHost, createAuthorRunner } from './turn/run-author.ts'
export { parseGenerationRequest, type TurnRequest } from './turn/turn-request.ts'
