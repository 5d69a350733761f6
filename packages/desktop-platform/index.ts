export { type ChromiumPlatformOptions, createChromiumPlatform, hasDisplay } from './chromium-platform.ts'
export type * from './platform.ts'
export { createUpdateClient } from './updates/index.ts'
