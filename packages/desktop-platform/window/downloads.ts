import path from 'node:path'
import type { Browser } from '../browser/browser.ts'

/** The browser tells of what it saved or could not in its toolbar, which the application's window has not. */
export function followDownloads({ devtools, settings }: Browser, tell: (text: string) => void): void {
  if (settings.headless) return
  devtools.on('Browser.downloadProgress', ({ state, filePath }) => {
    // It doesn't say why: also the founder may have ended it.
    if (state === 'canceled')
      tell('The file was not saved. If you didn’t cancel, the disk may be full or the file gone.')
    if (state !== 'completed' || !filePath) return
    tell(`“${path.basename(filePath)}” is saved in ${path.dirname(filePath)}.`)
  })
  devtools.tell('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true })
}
