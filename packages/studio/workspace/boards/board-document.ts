/*
 * Turns a laid-out board and a map of PNG data URLs into one HTML string, with the pixel size and
 * scale at which it is to be shown. The exported builder checks its input and works out the scale;
 * boardHtml then joins the fragments for the heading, sections, connections, screens and notes.
 * Fragments use unscaled layout coordinates, and a single CSS transform shrinks them together.
 * Titles, labels and captions go through escapeHtml, while screenshots rely on the PNG check made
 * beforehand.
 */
import { BOARD_STYLE as STYLE } from '@shared/studio/board.ts'
import type { StudioBoardLayout } from '@shared/studio/board-layout.ts'
import { ROUTE_LABEL } from '@shared/studio/board-routes.ts'
import { boardTextHeight } from '@shared/studio/board-text.ts'
import { escapeHtml } from '../../html/escape.ts'

export interface BoardDocument {
  width: number
  height: number
  /** How much the board was shrunk to fit. */
  scale: number
  document: string
}

const MOST_PIXELS = 2400
/**
 * Anchored at both ends and limited to base64 characters, so an accepted value has no quote that
 * could end the src attribute in figure. It checks the form only, not the decoded image.
 */
const PNG = /^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/

export const isPngDataUrl = (value: unknown): value is string => typeof value === 'string' && PNG.test(value)

/** One self-contained document that shows a laid-out board with the screens' pictures. */
export function buildWorkspaceBoardDocument({
  layout,
  screenshots,
}: {
  layout: StudioBoardLayout
  screenshots: ReadonlyMap<string, string>
}): BoardDocument {
  // Rejects NaN, Infinity, zero and negative sizes, since both sides serve as divisors in the
  // scale.
  const isSize = (size: number) => Number.isFinite(size) && size > 0
  if (!isSize(layout.width) || !isSize(layout.height))
    throw new Error('Board dimensions must be positive finite numbers')
  // Must run before boardHtml, whose non-null assertion on the map lookup depends on it. A missing
  // id yields undefined and throws here too.
  for (const { id } of layout.screens)
    if (!isPngDataUrl(screenshots.get(id))) throw new Error(`Screen ${id} needs a PNG data screenshot`)
  // The tighter side decides, and the 1 keeps small boards from being enlarged. A 4800 by 1200
  // board gives min(1, 0.5, 2) = 0.5, so the result is 2400 by 600.
  const scale = Math.min(1, MOST_PIXELS / layout.width, MOST_PIXELS / layout.height)
  // Rounding up keeps a partly covered last pixel; the outer limit matters when floating-point
  // error puts the product just above 2400, which would round to 2401.
  const width = Math.min(MOST_PIXELS, Math.ceil(layout.width * scale))
  const height = Math.min(MOST_PIXELS, Math.ceil(layout.height * scale))
  return { width, height, scale, document: boardHtml(layout, screenshots, { width, height, scale }) }
}

/**
 * Everything is denied except data: images and inline styles, which the screenshots and the style
 * attributes need. A script, web font or remote image added to the markup would not load.
 */
const POLICY =
  "default-src 'none'; img-src data:; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"

/**
 * Board children, and the children of sections and screens, are positioned absolutely, so each
 * needs its own offsets and none pushes another down.
 */
const STYLES = `
*{box-sizing:border-box}
body{margin:0;overflow:hidden;color:#2a2622;font-family:${STYLE.fontFamily};line-height:${STYLE.lineHeight};
background:radial-gradient(circle at 1px 1px,rgba(60,45,30,.14) 1px,transparent 0) 0 0/24px 24px #efece6}
[data-board]{position:absolute;left:0;top:0;transform-origin:0 0}
[data-board]>*{position:absolute;margin:0}
.text,.text *{white-space:pre-wrap;overflow-wrap:anywhere}
.title{font-size:${STYLE.titleSize}px;font-weight:700}
.section{font-size:${STYLE.sectionSize}px;font-weight:700}
.body{font-size:${STYLE.bodySize}px;color:#675f57}
[data-section]>*,[data-screen]>*{position:absolute;left:0;width:100%;margin:0}
svg{left:0;top:0;overflow:visible;color:#675f57}
.label{font-size:${ROUTE_LABEL.size}px;line-height:1.4;text-align:center;color:#675f57}
.name{top:-32px;height:32px;line-height:32px;font-size:${STYLE.captionSize}px;font-weight:600;color:#675f57}
.name,.anchor{overflow:hidden;white-space:nowrap;text-overflow:ellipsis}
img{display:block;top:0;background:#fff;box-shadow:0 6px 24px rgba(60,45,30,.11)}
.caption{font-size:${STYLE.captionSize}px;color:#675f57}
.note{padding:16px;border:1px solid rgba(60,45,30,.11);border-radius:12px;background:#fff}
.anchor{height:32px;line-height:32px;font-weight:600;color:#2a2622}`

const at = (place: { x: number; y: number; width: number }) =>
  `left:${place.x}px;top:${place.y}px;width:${place.width}px`

/**
 * The body has the scaled size and clips, because a transform does not shrink the space an element
 * takes up. Fragment order is paint order: connections come before screens and notes, so those
 * cover the lines.
 */
function boardHtml(
  layout: StudioBoardLayout,
  screenshots: ReadonlyMap<string, string>,
  { width, height, scale }: { width: number; height: number; scale: number },
): string {
  return `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta name="color-scheme" content="light"><style>${STYLES}</style></head>
<body style="width:${width}px;height:${height}px">
<div data-board style="width:${layout.width}px;height:${layout.height}px;transform:scale(${scale})">
${[
  ...heading(layout),
  ...layout.sections.map(sectionHeader),
  connectionLayer(layout),
  ...layout.screens.map(screen => figure(screen, screenshots.get(screen.id)!)),
  ...layout.notes.map(note),
].join('\n')}
</div></body></html>`
}

function heading({ title, description }: StudioBoardLayout): string[] {
  const place = (y: number) => at({ x: STYLE.padding, y, width: STYLE.textWidth })
  // The description has to clear a title that may wrap, so its offset comes from the measured
  // height: a title 60 high moves it down by 76. Without a title it starts at the padding.
  const below = title ? boardTextHeight(title, STYLE.textWidth, STYLE.titleSize) + 16 : 0
  return [
    title ? `<h1 class="text title" style="${place(STYLE.padding)}">${escapeHtml(title)}</h1>` : '',
    description
      ? `<p class="text body" style="${place(STYLE.padding + below)}">${escapeHtml(description)}</p>`
      : '',
  ].filter(Boolean)
}

function sectionHeader(section: StudioBoardLayout['sections'][number]): string {
  const { id, title, description } = section
  // Relative to the header, not to the board as in heading, because the description is positioned
  // inside the header.
  const below = title ? boardTextHeight(title, STYLE.textWidth, STYLE.sectionSize) + 12 : 0
  return `<header data-section="${escapeHtml(id)}" class="text" style="${at(section)}">${
    title ? `<h2 class="section">${escapeHtml(title)}</h2>` : ''
  }${description ? `<p class="body" style="top:${below}px">${escapeHtml(description)}</p>` : ''}</header>`
}

function connectionLayer({ width, height, connections }: StudioBoardLayout): string {
  const routes = connections.map(({ from, to, label, path, x, y }) => {
    // Despite its name this is a height with the board's line height divided out; the box
    // multiplies it by the 1.4 that .label uses. At a line height of 1.6, a measured 32 would
    // become 20 and then 28.
    const lines = boardTextHeight(label, ROUTE_LABEL.width, ROUTE_LABEL.size) / STYLE.lineHeight
    // The route's x is the centre of the label and y its top edge.
    const box = `x="${x - ROUTE_LABEL.width / 2}" y="${y}" width="${ROUTE_LABEL.width}" height="${lines * 1.4}"`
    return `<g data-connection="${escapeHtml(`${from}:${to}`)}"><path d="${path}" fill="none" stroke="currentColor" stroke-width="2" marker-end="url(#arrow)"/>${
      label ? `<foreignObject ${box}><div class="text label">${escapeHtml(label)}</div></foreignObject>` : ''
    }</g>`
  })
  return `<svg role="img" aria-label="Screen connections" width="${width}" height="${height}"><defs><marker id="arrow" viewBox="0 0 10 10" refX="9" refY="5" markerWidth="7" markerHeight="7" orient="auto"><path d="M 0 0 L 9 5 L 0 10 z" fill="currentColor"/></marker></defs>${routes.join('')}</svg>`
}

function figure(screen: StudioBoardLayout['screens'][number], screenshot: string): string {
  const { id, name, width, height, caption } = screen
  return `<figure data-screen="${escapeHtml(id)}" aria-label="${escapeHtml(name)}" style="${at(screen)}"><div class="name">${escapeHtml(name)}</div><img alt="" src="${screenshot}" style="width:${width}px;height:${height}px">${
    caption
      ? `<figcaption class="text caption" style="top:${height + 16}px">${escapeHtml(caption)}</figcaption>`
      : ''
  }</figure>`
}

/**
 * A minimum height lets the card grow with long text. Whitespace added between these tags would
 * show, as .text preserves it.
 */
const note = (card: StudioBoardLayout['notes'][number]): string =>
  `<aside class="note text body" style="${at(card)};min-height:${card.height}px">${
    card.label ? `<div class="anchor">${escapeHtml(card.label)}</div>` : ''
  }${escapeHtml(card.text)}</aside>`
