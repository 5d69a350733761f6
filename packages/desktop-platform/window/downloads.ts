import path from 'node:path'
import type { Browser } from '../browser/browser.ts'

/** The browser tells of what it saved in its toolbar, which the application's window has not. */
export function followDownloads({ devtools, settings }: Browser, saved: (text: string) => void): void {
  if (settings.headless) return
  devtools.on('Browser.downloadProgress', ({ state, filePath }) => {
    if (state !== 'completed' || !filePath) return
    saved(`“${path.basename(filePath)}” is saved in ${path.dirname(filePath)}.`)
  })
  devtools.tell('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true })
}
