// Renders one document on a host's surface and gathers the evidence. A page that fails is a result; only a document
// that can't be opened at all, or a cancelled render, is an error.
import { setTimeout } from 'node:timers/promises'
import { designChecksScript } from '../checks/design-checks.ts'
import { previewRequestLabel, redactDiagnosticText, redactedFailure } from '../redaction/redact.ts'
import {
  actionScript,
  DOM_EVIDENCE_SCRIPT,
  END_POSE_SCRIPT,
  posePageScript,
  SETTLE_DOCUMENT_SCRIPT,
  STILLNESS_SCRIPT,
  visitPageScript,
} from './page-scripts.ts'
import type {
  ExecutePreview,
  PreviewAssetError,
  PreviewConsoleEntry,
  PreviewDocumentInput,
  PreviewResult,
  PreviewSurface,
  PreviewSurfaces,
} from './preview.ts'
import { encodeScreenshots } from './screenshots.ts'
import { TIME_LIMITS, type TimeLimits, withinTime } from './time-limit.ts'
import { pictureHeight } from './whole-screen.ts'

const MAX_CAPTURED_ERRORS = 100
const MAX_PREVIEW_DOCUMENT_BYTES = 128 * 1024 * 1024
const TOUCH_WIDTH = 500
/** In picture pixels. No graphics card draws a taller one at once, and a long page isn't captured in time. */
const MAX_PICTURE_HEIGHT = 16_000
/** Of a long page's picture: a sharper one would keep every turn waiting for seconds. */
const MAX_WHOLE_PIXELS = 20_000_000
/** Begins what is said of a page that never got as far as being looked at. */
export const LOAD_FAILED = 'Load failed: '

interface DomEvidence {
  nodes: number
  width: number
  height: number
  outline: string
}
type Evidence = Pick<PreviewResult, 'screenshot' | 'screenshotHiDpi' | 'probeResult' | 'checks'> & {
  dom: DomEvidence
}

const seconds = (ms: number) => `${ms / 1000} seconds`

const scaleFor = (height: number) => (2 * height > MAX_PICTURE_HEIGHT ? 1 : 2)

function addTo<T>(list: T[], item: T) {
  if (list.length < MAX_CAPTURED_ERRORS) list.push(item)
}

export function executePreviewDocumentOn(
  surfaces: PreviewSurfaces,
  limits: TimeLimits = TIME_LIMITS,
): ExecutePreview {
  return async input => {
    const { document, workspaceRoot, signal } = input
    const { width, height, scale = scaleFor(height) } = input.viewport
    if (Buffer.byteLength(document) > MAX_PREVIEW_DOCUMENT_BYTES)
      throw new Error('Preview document exceeds the 128 MiB limit')
    signal?.throwIfAborted()
    const started = performance.now()
    const consoleErrors: PreviewConsoleEntry[] = []
    const assetErrors: PreviewAssetError[] = []
    const loadFailures: string[] = []
    let failed = false
    let previewDocumentUrl: string | undefined
    const redaction = () => ({ workspaceRoot, ...(previewDocumentUrl && { previewDocumentUrl }) })
    const label = (url: string) => previewRequestLabel(url, workspaceRoot, previewDocumentUrl)

    const surface = await surfaces.open({
      document,
      viewport: { width, height },
      scale,
      ...(input.colorMode && { colorMode: input.colorMode }),
      workspaceRoot,
      ...(input.committedProject && { committedProject: input.committedProject }),
      ...(signal && { signal }),
      onConsole: ({ level, message }) => {
        // Also one that finds no room in the list.
        failed ||= level === 'error'
        addTo(consoleErrors, { level, message: redactDiagnosticText(message, redaction()) })
      },
      onBlockedRequest: ({ url, type }) =>
        addTo(assetErrors, { url: label(url), status: 0, ...(type && { type }) }),
    })
    previewDocumentUrl = surface.documentUrl

    const evidence: Evidence = {
      dom: { nodes: 0, width, height, outline: '' },
    }
    try {
      await gather(surface, input, limits, evidence, message =>
        addTo(consoleErrors, { level: 'warn', message: redactDiagnosticText(message, redaction()) }),
      )
    } catch (failure) {
      signal?.throwIfAborted()
      addTo(loadFailures, redactedFailure(failure, redaction()))
    } finally {
      await surface.close()
    }

    for (const failure of loadFailures)
      addTo(consoleErrors, { level: 'error', message: `${LOAD_FAILED}${failure}` })
    const ok = !failed && !loadFailures.length && !assetErrors.length
    const { dom, ...pictures } = evidence
    const loadedFiles = surface.loadedFiles?.()
    return {
      ok,
      sourcePath: input.sourcePath,
      document,
      tokenErrors: [],
      ...pictures,
      domOutline: dom.outline,
      consoleErrors,
      assetErrors,
      metrics: {
        nodes: dom.nodes,
        width: dom.width,
        height: dom.height,
        loadMs: Math.round(performance.now() - started),
      },
      ...(loadedFiles && { loadedFiles }),
      ...(!ok && {
        reason: `${consoleErrors.length} console/load errors; ${assetErrors.length} blocked assets`,
      }),
    }
  }
}

/** Fills the evidence step by step, so that what was gathered before a failure stays. */
async function gather(
  surface: PreviewSurface,
  {
    viewport,
    whole,
    vision,
    watchMs,
    actions = [],
    darkModeCheck = true,
    everyFinding = false,
    probe,
    signal,
  }: PreviewDocumentInput,
  limits: TimeLimits,
  evidence: Evidence,
  warn: (message: string) => void,
) {
  const { width } = viewport
  const stuck = `The page did not answer within ${seconds(limits.stepMs)}; one of its scripts may never end`
  const step = <T>(work: Promise<T>) => withinTime(work, limits.stepMs, stuck, signal)
  const optional = async (name: string, work: () => Promise<void>) => {
    try {
      await work()
    } catch (failure) {
      signal?.throwIfAborted()
      warn(`${name}: ${failure instanceof Error ? failure.message : failure}`)
    }
  }

  await withinTime(
    surface.load(),
    limits.loadMs,
    `The page did not load within ${seconds(limits.loadMs)}; one of its scripts may never end`,
    signal,
  )
  const settle = () => step(surface.evaluate(SETTLE_DOCUMENT_SCRIPT))
  await settle()
  // What a page draws a moment after loading counts towards its height. What an action opens may close with the next scroll.
  if (whole) await step(surface.evaluate(visitPageScript(whole.most)))
  for (const action of actions) await step(surface.evaluate(actionScript(action)))
  if (actions.length) await settle()
  if (vision && (actions.length || !whole)) await step(surface.evaluate(STILLNESS_SCRIPT))
  evidence.dom = await step(surface.evaluate<DomEvidence>(DOM_EVIDENCE_SCRIPT))
  const height = whole ? pictureHeight(whole, evidence.dom.height) : viewport.height
  const isLong = height > viewport.height
  const scale = viewport.scale ?? (isLong && 4 * width * height > MAX_WHOLE_PIXELS ? 1 : scaleFor(height))
  const takePicture = async () => {
    if (!isLong) return step(surface.capture())
    await step(surface.evaluate(posePageScript(height)))
    const late = `The page was not drawn within ${seconds(limits.loadMs)}`
    const png = await withinTime(surface.capture({ height, scale }), limits.loadMs, late, signal)
    await step(surface.evaluate(END_POSE_SCRIPT))
    return png
  }
  const capture = vision ? await takePicture() : new Uint8Array()

  if (watchMs !== undefined) {
    await setTimeout(watchMs, undefined, { signal })
    await step(surface.evaluate(STILLNESS_SCRIPT))
  }

  const inspect = async () => {
    await optional('Design checks did not run', async () => {
      const options = { viewportWidth: width, touch: width <= TOUCH_WIDTH, darkModeCheck, everyFinding }
      evidence.checks = await step(surface.evaluate(designChecksScript(options)))
    })
    if (probe !== undefined)
      await optional('Probe failed', async () => {
        evidence.probeResult = await step(surface.evaluate(probe))
      })
  }
  const [pictures] = await Promise.all([encodeScreenshots(capture, width, scale), inspect()])
  Object.assign(evidence, pictures)
}
