// Tabs that the application didn't open. The browser's own menu has "Open link in new tab"; and macOS knows a browser
// by its name alone: while ours runs, it is given what the founder's own was meant to open, a link in a letter as much
// as a click on its icon. None of it reaches anything from behind our proxy.
import type { AddressTranslation } from '../schemes/addresses.ts'
import { openWithTool } from '../system/run-tool.ts'
import type { DevToolsSession } from './devtools.ts'

const LINK = /^https?:/
const NEW_TAB = /^(?:chrome|edge):\/\/new-?tab/
const OWN_PAGE = /^https:.*\.html?\b/

/** Opens a link, or a window without one, where the founder browses. */
export type HandOn = (link?: string) => void

/** Follows every tab of a browser, and hands on those that strayed; without a way to do that they stay. */
export async function followTabs(
  devtools: DevToolsSession,
  addresses: AddressTranslation,
  handOn?: HandOn,
): Promise<void> {
  const ours = new Set<string>()
  devtools.on('Target.attachedToTarget', ({ targetInfo: { targetId, openerId, url } }) => {
    // A tab is judged once, by how it began: ours are blank then or show the ground page, wherever they go later.
    // Our pictures stay: founders read small print there.
    const isLink = LINK.test(addresses.fromPage(url))
    const strayed = handOn && (isLink || OWN_PAGE.test(url) || NEW_TAB.test(url))
    if (ours.has(targetId) || !(openerId || strayed)) return void ours.add(targetId)
    devtools.tell('Target.closeTarget', { targetId })
    // A page was told that no window opens: what a frame opened all the same leads nowhere.
    if (openerId) return
    if (NEW_TAB.test(url)) handOn?.()
    else if (isLink) handOn?.(url)
  })
  await devtools.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  })
}

/** None for a browser that gets no stray tabs, or whose links would only come back to it. */
export function handOnFrom(
  program: string,
  openLink?: (link: string) => void,
  { platform = process.platform, start = openWithTool } = {},
): HandOn | undefined {
  if (platform !== 'darwin') return openLink && (link => link && openLink(link))
  const application = /^.+?\.app(?=\/)/.exec(program)?.[0]
  if (!application) return undefined
  // The system would come back to ours as well; a further instance of the program finds the founder's own.
  return link => {
    const args = ['-n', '-a', application, ...(link ? ['--args', link] : [])]
    start('open', args, `${application} could not be opened.`).catch(error =>
      console.warn('[desktop] A link was lost.', error),
    )
  }
}
