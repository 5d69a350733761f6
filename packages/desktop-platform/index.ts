export { type ChromiumPlatformOptions, createChromiumPlatform } from './chromium-platform.ts'
export type * from './platform.ts'
export { createUpdateClient } from './updates/index.ts'
