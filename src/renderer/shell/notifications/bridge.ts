// Joins the notification list to the operating system: banners, the unread badge, and what counts as seen. The
// list decides; the main process only shows.
import { useEffect, useEffectEvent, useRef } from 'react'
import { NavigationType, useLocation, useNavigate, useNavigationType } from 'react-router'
import { comesForNews, newsAway } from '../../components/news-place.ts'
import { isAt, type NotificationItem, shouldBanner } from '../../data/notifications.model.ts'
import { readBannersEnabled } from '../../lib/banners.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import { shownDesign } from '../../lib/shown-design.ts'
import { useWorkspaceSwitcher } from '../../lib/workspace.tsx'

/** How far the clocks of device and server may stand apart. */
const CLOCK_SLACK_MS = 60_000

export const pendingBanners = (
  items: NotificationItem[],
  decided: ReadonlySet<string>,
  mountedAtMs: number,
): NotificationItem[] =>
  items.filter(
    item =>
      item.readAt === null &&
      !decided.has(item.id) &&
      Date.parse(item.createdAt) >= mountedAtMs - CLOCK_SLACK_MS,
  )

/** What the founder is already looking at. */
export const seenInOpenRoom = (
  items: NotificationItem[],
  focused: boolean,
  path: string,
): NotificationItem[] => (focused ? items.filter(item => item.readAt === null && isAt(path, item.route)) : [])

/** A banner stands in the system for as long as it likes: the workspace of each, by its notification. */
const workspaceOf = new Map<string, string>()

interface Decisions {
  workspaceId: string | undefined
  decided: Set<string>
  since: number
}

export function useNotificationBridge(
  workspaceId: string | undefined,
  items: NotificationItem[],
  unreadCount: number,
  markRead: (id: string) => Promise<unknown>,
) {
  const { pathname, search, key, state } = useLocation()
  const isBack = useNavigationType() === NavigationType.Pop
  // Lists add more than the case or lead that stands beside them; it is the same room.
  const [, beside] = /[?&]((?:case|lead)=[^&]*)/.exec(search) ?? []
  const design = shownDesign.useValue()
  const path = design
    ? `/design?project=${encodeURIComponent(design)}`
    : pathname + (beside ? `?${beside}` : search)
  const navigate = useNavigate()
  const { all, active } = useWorkspaceSwitcher()
  const workspaceSlug = active?.workspaceSlug
  const marking = useRef(new Set<string>())
  const isAway = newsAway.useValue()
  const from = useRef('')
  const decisions = useRef<Decisions | null>(null)

  const banner = useEffectEvent(() => {
    // What was there before a switch of workspace never becomes a banner.
    if (decisions.current?.workspaceId !== workspaceId || !decisions.current)
      decisions.current = { workspaceId, decided: new Set(), since: Date.now() }
    const { decided, since } = decisions.current
    const context = { focused: document.hasFocus(), pathname: path, bannersEnabled: readBannersEnabled() }
    for (const item of pendingBanners(items, decided, since)) {
      decided.add(item.id)
      // Whoever comes back to a workspace has had it already.
      if (workspaceOf.has(item.id) || !shouldBanner(item, context)) continue
      const { id, title, body, route } = item
      if (workspaceSlug) workspaceOf.set(id, workspaceSlug)
      desktopBridge()
        ?.notifications.show({ id, title, body, route })
        // The main process reports what the system refused.
        .catch(() => {})
    }
  })
  const arrive = useEffectEvent(() => {
    const isNew = ({ readAt, route }: NotificationItem) =>
      readAt === null && isAt(path, route) && !isAt(from.current, route)
    // Who goes back to what was read already finds their own place.
    comesForNews.set(items.some(isNew) || (!isBack && state?.isForNews === true))
    from.current = path
  })
  const markSeen = useEffectEvent(() => {
    if (isAway) return
    for (const { id } of seenInOpenRoom(items, document.hasFocus(), path)) {
      if (marking.current.has(id)) continue
      marking.current.add(id)
      markRead(id).catch(() => marking.current.delete(id))
    }
  })
  const opened = useEffectEvent(({ id, route }: { id: string; route: string }) => {
    const owner = workspaceOf.get(id)
    // Of an account that signed out.
    if (owner && !all.some(one => one.workspaceSlug === owner)) return
    markRead(id).catch(() => {})
    navigate(route, { state: { isForNews: true, ...(owner && { workspaceSlug: owner }) } })
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list or workspace is the occasion
  useEffect(() => banner(), [items, workspaceId])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step is the occasion
  useEffect(() => arrive(), [key])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list or place is the occasion, or what comes in sight
  useEffect(() => markSeen(), [items, path, isAway])
  useEffect(() => {
    const listener = () => markSeen()
    window.addEventListener('focus', listener)
    return () => window.removeEventListener('focus', listener)
  }, [])
  useEffect(() => desktopBridge()?.notifications.setUnread(unreadCount), [unreadCount])
  useEffect(() => desktopBridge()?.notifications.onOpen(item => opened(item)), [])
}
