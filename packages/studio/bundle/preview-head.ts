import { escapeAttribute, escapeEmbedded, escapeHtml } from '../html/escape.ts'

/** Files of this machine for the offscreen preview, project files for the canvas, and never the network. */
export const PREVIEW_CSP = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' file: quorvane-studio:",
  "style-src 'unsafe-inline' file: quorvane-studio:",
  'img-src data: file: blob: quorvane-studio:',
  'font-src data: file: quorvane-studio:',
  'media-src data: file: blob: quorvane-studio:',
  'connect-src file: quorvane-studio:',
  'frame-src file: quorvane-studio:',
  "object-src 'none'",
  'base-uri file: quorvane-studio:',
  "form-action 'none'",
].join('; ')

/** The marked base is the one place where a document names its own location; the canvas rewrites exactly that. */
export const previewHead = (baseHref: string) =>
  `<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(PREVIEW_CSP)}">
<base data-quorvane-workspace-base href="${escapeAttribute(baseHref)}">`

/** Stands for a screen that can't be built. */
export const failedScreenDocument = (reason: string, baseHref: string): string => `<!doctype html>
<html lang="en">
<head>
${previewHead(baseHref)}
<meta name="color-scheme" content="only light">
</head>
<body style="margin:0;padding:24px;font:14px/1.5 system-ui,sans-serif;color:#8a2d2d">
<h1 style="margin:0 0 8px;font-size:16px">This screen can’t be built</h1>
<p style="margin:0;overflow-wrap:anywhere">${escapeHtml(reason)}</p>
</body>
</html>
`

export function bundledDocument(javascript: string, css: string, baseHref: string): string {
  const style = css ? `<style data-quorvane-bundle>${escapeEmbedded(css, 'style')}</style>\n` : ''
  return `<!doctype html>
<html lang="en">
<head>
${previewHead(baseHref)}
${style}</head>
<body>
<div id="root"></div>
<script data-quorvane-bundle>${escapeEmbedded(javascript, 'script')}</script>
</body>
</html>
`
}
