// Several screenshots on one picture.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { escapeHtml } from '../html/escape.ts'
import type { ExecutePreview, PreviewResult } from './preview.ts'
import { PNG_DATA } from './screenshots.ts'

export interface ContactSheetItem {
  screen: Pick<WorkspaceScreen, 'name' | 'width' | 'height'>
  preview: PreviewResult
}

const figure = ({ screen, preview }: ContactSheetItem) => {
  const name = escapeHtml(screen.name)
  // The name lands both in text and in an attribute, and the picture's address in an attribute, so
  // all of them are escaped.
  return `<figure><figcaption>${name}</figcaption><img src="${escapeHtml(preview.screenshot ?? '')}" alt="${name}"></figure>`
}

/**
 * The policy admits only data: images and inline styles, so the sheet loads nothing from elsewhere
 * and its pictures must carry their own bytes.
 */
export const buildContactSheetDocument = (items: readonly ContactSheetItem[]): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline';">
<style>
body { margin: 0; padding: 24px; background: #ececec; color: #1c1c1c; font: 13px system-ui, sans-serif }
main { display: grid; grid-template-columns: repeat(auto-fit, minmax(240px, 1fr)); gap: 24px; align-items: start }
figure { margin: 0 }
figcaption { margin-bottom: 8px; font-weight: 600 }
img { display: block; width: 100%; height: auto; background: #fff; box-shadow: 0 2px 12px rgb(0 0 0 / 12%) }
</style>
</head>
<body><main>
${items.map(figure).join('\n')}
</main></body>
</html>
`

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** Null unless every item has its picture. */
export async function renderWorkspaceContactSheet(
  items: readonly ContactSheetItem[],
  execute: ExecutePreview,
): Promise<string | null> {
  const pictures = items.map(({ preview }) => preview.screenshot)
  // An empty list would pass every(), so its length is asked first.
  if (!pictures.length || !pictures.every(picture => picture?.startsWith(PNG_DATA))) return null
  // A single picture is handed back as it is, without a render and without its caption.
  if (pictures.length === 1) return pictures[0]!
  // Widths add up as if the screens stood side by side, while the height follows the tallest. Two
  // screens of 390x844 ask for 780x940, which the clamps leave alone; three of 1440x900 ask for
  // 4320x996 and get 2400x996.
  const width = items.reduce((sum, { screen }) => sum + screen.width, 0)
  const height = Math.max(...items.map(({ screen }) => screen.height)) + 96
  const { screenshot } = await execute({
    document: buildContactSheetDocument(items),
    sourcePath: '<contact-sheet>',
    workspaceRoot: null,
    viewport: { width: clamp(width, 640, 2400), height: clamp(height, 480, 2400), scale: 1 },
    vision: true,
  })
  // A render that brings no screenshot ends as null too.
  return screenshot ?? null
}
