import { PAGE_BRIDGE_SCRIPT } from '../built-scripts/page-scripts.ts'

// The body is fixed, so that no screen can scroll the page away by showing one of its own elements.
// A screen that draws itself in a shadow root brings its own ground: a rule here would win over the screen's.
export const PAGE_STYLE = `html,body{margin:0;background:transparent}
body{position:fixed;left:0;top:0;overflow:hidden}
[data-quorvane-screen]{position:absolute;contain:layout paint style;box-shadow:0 10px 30px rgba(50,35,20,.12)}
[data-quorvane-screen]:not([data-quorvane-mounted]){background:#fff}
[data-quorvane-light]{color-scheme:only light;color:CanvasText}
[data-quorvane-error]{margin:0;padding:16px;font:13px/1.4 system-ui,sans-serif;color:#8a2d2d}
[data-quorvane-screen][data-inert]{pointer-events:none;user-select:none}
[data-quorvane-screen]>iframe{display:block;width:100%;height:100%;border:0}
:root[data-quorvane-select] *{cursor:crosshair!important}
:root[data-quorvane-select] [data-quorvane-screen][data-inert]{pointer-events:auto}
:root[data-quorvane-select] [data-quorvane-screen]>iframe{pointer-events:none}`

/** For a page whose own script draws the screen hosts. */
export const pageBridgeAssets = () =>
  `<style data-quorvane-page>${PAGE_STYLE}</style>
<script data-quorvane-page-bridge>${PAGE_BRIDGE_SCRIPT}</script>`
