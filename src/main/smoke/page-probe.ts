/** What the page sees of itself. */
export interface PageProbe {
  bridge: boolean
  /**
   * True when a script inside the sandboxed canvas frame posts its message back to the page, and
   * false when five seconds pass without it.
   */
  canvasScripts: boolean
  sessionEmpty: boolean
  /**
   * Status of a workspace listing that the page fetches without adding a token itself. The smoke
   * test requires 401, so the request must get through and be refused.
   */
  protocolStatus: number
  /**
   * True when asking for the codebases of "unowned" is rejected for whatever reason, false when it
   * is answered.
   */
  ipcDenied: boolean
  /**
   * The page is searched for an email field every 25 ms for up to five seconds, then once more
   * when the result is put together.
   */
  signInRendered: boolean
  /**
   * Holds the page's full address, path included. It is reported but not judged.
   */
  origin: string
  nodeAbsent: boolean
}

/** Runs in the window's page, as text. */
export const PAGE_PROBE = `(async () => {
  const { desktop } = window
  const session = await desktop.auth.getSession()

  const signIn = () => document.querySelector('input[type=email]')
  for (const end = Date.now() + 5000; !signIn() && Date.now() < end; ) {
    await new Promise(done => setTimeout(done, 25))
  }

  const { status } = await fetch(desktop.apiBase + '/trpc/listWorkspaces')
  const ipcDenied = await desktop.company.codebases('unowned').then(() => false, () => true)

  const canvasScripts = await new Promise(settle => {
    const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts'
    frame.hidden = true
    const finish = passed => {
      clearTimeout(timer)
      removeEventListener('message', listen)
      frame.remove()
      settle(passed)
    }
    const timer = setTimeout(finish, 5000, false)
    const listen = ({ source, data }) => {
      if (source !== frame.contentWindow) return
      if (data?.type === 'quorvane:frame-ready') {
        const html = '<!doctype html><script>parent.postMessage({ type: "smoke:canvas-script" }, "*")</' + 'script>'
        source.postMessage({ type: 'quorvane:frame-document', html }, '*')
      }
      if (data?.type === 'smoke:canvas-script') finish(true)
    }
    addEventListener('message', listen)
    frame.src = desktop.canvasFrameHost('set-smoke')
    document.body.append(frame)
  })

  return {
    bridge: Boolean(desktop.auth && desktop.studio && desktop.company),
    canvasScripts,
    sessionEmpty: session === null,
    protocolStatus: status,
    ipcDenied,
    signInRendered: Boolean(signIn()),
    origin: location.href,
    nodeAbsent: typeof require === 'undefined' && typeof process === 'undefined',
  }
})()`
