// Renders studio documents on hidden pages of the desktop's browser, each with a storage of its own.
import type { Offscreen, OffscreenPage } from '@quorvane/desktop-platform'
import { type PreviewSurface, type PreviewSurfaces, previewFiles, TIME_LIMITS } from '@quorvane/studio'

// A batch of forty screens opened at once would only slow each of them down, past its time limits.
const MOST_PAGES = 8

/** Lets so many callers in at a time; the others wait in their order, or until they are cancelled. */
function createSlots(free: number) {
  const waiting: (() => void)[] = []
  return {
    async take(signal?: AbortSignal) {
      signal?.throwIfAborted()
      if (free > 0) return void free--
      await new Promise<void>((enter, cancel) => {
        waiting.push(enter)
        signal?.addEventListener('abort', () => {
          const place = waiting.indexOf(enter)
          if (place >= 0) waiting.splice(place, 1)
          cancel(signal.reason)
        })
      })
    },
    release() {
      const next = waiting.shift()
      if (next) next()
      else free++
    },
  }
}

const LEVELS = { error: 'error', warning: 'warn', info: 'info', log: 'log' } as const
const step = { timeoutMs: TIME_LIMITS.stepMs }

export function offscreenPreviewSurfaces(offscreen: Offscreen): PreviewSurfaces {
  const slots = createSlots(MOST_PAGES)

  return {
    async open(options): Promise<PreviewSurface> {
      const files = previewFiles(options)
      await slots.take(options.signal)
      let page: OffscreenPage
      try {
        page = await offscreen.open({
          ...options.viewport,
          scale: options.scale,
          onRequest: async ({ url }) => files.answer(url),
          ...(options.signal && { signal: options.signal }),
        })
      } catch (error) {
        slots.release()
        throw error
      }
      page.onConsole(({ level, message }) =>
        options.onConsole({ level: LEVELS[level], message: files.fromPage(message) }),
      )
      page.onRequestFailed(({ url, kind, blocked }) => {
        if (blocked) options.onBlockedRequest({ url: files.fromPage(url), type: kind })
      })
      return {
        documentUrl: files.fromPage(files.documentUrl),
        async load() {
          if (options.colorMode === 'dark') await page.setColorMode('dark')
          await page.load(files.document, { url: files.documentUrl, timeoutMs: TIME_LIMITS.loadMs })
        },
        evaluate: script => page.evaluate(script, step),
        async capture(whole) {
          if (!whole) return page.capture(step)
          const { width } = options.viewport
          const clip = { x: 0, y: 0, width, height: whole.height, scale: whole.scale / options.scale }
          return page.capture({ clip, timeoutMs: TIME_LIMITS.loadMs })
        },
        loadedFiles: files.loaded,
        close: () => page.close().finally(slots.release),
      }
    },
  }
}
