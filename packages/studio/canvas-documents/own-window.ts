import { OWN_WINDOW_SCRIPT } from '../built-scripts/page-scripts.ts'
import { insertFirstInHead } from '../html/tags.ts'

/** For a frame as high as the screen's content; in any lower one the document is as it was. */
export function withOwnWindow(document: string, windowHeight: number, frameHeight: number): string {
  if (windowHeight >= frameHeight) return document
  const heights = `--quorvane-vh:${windowHeight / 100}px;--tessaloom-preview-height:${windowHeight}px!important`
  // A zoomed frame may lose a fraction of a pixel.
  const style = `<style>@media (min-height:${frameHeight - 1}px){:root{${heights}}}</style>`
  return insertFirstInHead(document, `${style}<script>${OWN_WINDOW_SCRIPT}</script>`)
}
