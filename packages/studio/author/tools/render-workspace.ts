import { isRecord } from '@shared/studio/record.ts'
import { placesOf } from '../../bundle/bundle-error.ts'
import type { PreviewAction } from '../../preview/action.ts'
import type { PreviewFaults } from '../../preview/preview.ts'
import type { NativeCreatorDeps } from '../creator.ts'
import { normalizePath } from '../paths.ts'
import type { HostTool } from '../runtime.ts'
import { argumentsOf, colorMode, inputSchema, MODE } from './arguments.ts'
import { content, jsonBlock, screenshotBlock } from './content.ts'
import type { RunState } from './run-state.ts'

const DESCRIPTION = `Render one screen at the viewport saved for it in pages.json (or at its retained legacy frame) and look at it.
width and height are temporary overrides for this look; the canvas is resized by editing the page's viewport or viewports.
actions run in order on a fresh mount of the screen. colorMode "dark" shows dark mode.
Returns a real PNG screenshot; the DOM outline, console messages and blocked assets; the deterministic design checks (text contrast, hit targets, horizontal overflow, clipped and overlapping text, dark mode); and an inventory of the type sizes, weights, families and colours in use.`

const NOT_ASKED_FOR =
  'The accepted design has these faults already. Leave them as they are, unless the founder asks for them to be mended.'
const MOST_EARLIER = 12

const fewOf = (faults: PreviewFaults) =>
  Object.fromEntries(Object.entries(faults).map(([kind, list]) => [kind, list.slice(0, MOST_EARLIER)]))

const fewest = (lines: readonly string[]) => lines.slice(0, 5)

const dimension = { type: 'number', minimum: 1, maximum: 4000 }
const action = {
  type: 'object',
  required: ['type', 'selector'],
  properties: {
    type: { type: 'string', enum: ['click', 'fill', 'scroll'] },
    selector: { type: 'string' },
    value: { type: 'string' },
    x: { type: 'number' },
    y: { type: 'number' },
  },
}

function renderDimension(value: unknown): number | undefined {
  if (value === undefined) return undefined
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0)
    throw new Error('render dimensions must be positive numbers')
  return value
}

export function previewAction(value: unknown): PreviewAction {
  if (!isRecord(value)) throw new Error('invalid preview action')
  const { type, selector, value: text, x, y } = value
  if (
    (type !== 'click' && type !== 'fill' && type !== 'scroll') ||
    typeof selector !== 'string' ||
    !selector.trim()
  )
    throw new Error('invalid preview action')
  const isOffset = (offset: unknown) => offset === undefined || Number.isFinite(offset)
  if ((text !== undefined && typeof text !== 'string') || !isOffset(x) || !isOffset(y))
    throw new Error('invalid preview action fields')
  const given = Object.entries({ value: text, x, y }).filter(([, field]) => field !== undefined)
  return { type, selector, ...Object.fromEntries(given) }
}

function previewActions(value: unknown): PreviewAction[] | undefined {
  if (value === undefined) return undefined
  if (!Array.isArray(value)) throw new Error('actions must be an array')
  return value.map(previewAction)
}

export const renderWorkspaceTool = (state: RunState, { preview, onEvent }: NativeCreatorDeps): HostTool => ({
  name: 'render_workspace',
  description: DESCRIPTION,
  readOnly: true,
  inputSchema: inputSchema(
    {
      path: { type: 'string' },
      width: dimension,
      height: dimension,
      actions: { type: 'array', items: action },
      colorMode: MODE,
    },
    ['path'],
  ),
  async invoke(input) {
    const given = argumentsOf(input)
    const path = normalizePath(given.path)
    const wishes = {
      width: renderDimension(given.width),
      height: renderDimension(given.height),
      actions: previewActions(given.actions),
      colorMode: colorMode(given.colorMode, 'colorMode'),
    }
    onEvent({ type: 'preview', sourcePath: path })
    const before = state.now()
    const { screenshot, ...result } = await preview({ path, ...wishes }).catch((error: unknown) => {
      const places = placesOf(error)
      throw places.length ? new Error(['This screen does not build:', ...fewest(places)].join('\n')) : error
    })
    if (!screenshot) {
      const errors = [
        ...result.tokenErrors.map(
          ({ file, line, column, message }) => `${file}:${line}:${column} ${message}`,
        ),
        ...result.consoleErrors.filter(({ level }) => level === 'error').map(({ message }) => message),
      ]
      const reason = result.reason ?? 'no reason given'
      throw new Error([`render did not produce a screenshot: ${reason}`, ...fewest(errors)].join('\n'))
    }
    if (result.ok) state.renderedAt = before
    const { ok, sourcePath, domOutline, consoleErrors, assetErrors, metrics, checks, reason } = result
    const { earlierFaults } = result
    return content(
      screenshotBlock(screenshot),
      jsonBlock({
        ...{ ok, sourcePath, domOutline, consoleErrors, assetErrors, metrics, checks, reason },
        ...(earlierFaults && { earlierFaults: { note: NOT_ASKED_FOR, ...fewOf(earlierFaults) } }),
      }),
    )
  },
})
