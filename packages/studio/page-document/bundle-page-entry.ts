import path from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { EMBEDDED_SCREEN_SCRIPT, MOUNT_SCREENS_FUNCTION } from '../built-scripts/page-scripts.ts'
import type { BundleDiagnostic } from '../bundle/bundle-error.ts'
import { withoutOwnPolicy } from '../bundle/html-screen.ts'
import { asLiveError } from '../bundle/live-build-error.ts'
import { isScriptEntry } from '../bundle/module-kinds.ts'
import { baseHrefOf, readModuleText } from '../bundle/module-policy.ts'
import { isSelfMounted, prepareModuleSource } from '../bundle/module-source.ts'
import { previewHead } from '../bundle/preview-head.ts'
import {
  assertNoWorkspaceSymlinks,
  isInside,
  validateSourcePath,
  workspaceRoots,
} from '../bundle/source-path.ts'
import { runnable } from '../bundle/source-stamp.ts'
import { trustedPackageRoots } from '../bundle/trusted-packages.ts'
import { withOwnWindow } from '../canvas-documents/own-window.ts'
import { deviceChromeMetrics } from '../chrome/device-chrome.ts'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { redactedFailure } from '../redaction/redact.ts'
import { knowsDarkMode } from '../theme/dark-mode.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { type PageHost, pageDocument } from './page-document.ts'
import { screenNeeds } from './screen-needs.ts'
import { buildScreenStyles } from './screen-styles.ts'
import { buildShared } from './shared-build.ts'

/** At the project's root, so that asset addresses of a page start there. */
export const PAGE_ENTRY = 'quorvane-page.tsx'

type ScreenPlace = Pick<WorkspaceScreen, 'id' | 'name' | 'sourcePath' | 'x' | 'y' | 'width' | 'height'>

export interface PlacedScreen extends ScreenPlace {
  /** Of the window that it is laid out in; its own height when absent. */
  windowHeight?: number
  device?: unknown
  /** The name of the screen's page, for the tab of a browser. */
  tabTitle?: string
  /** The screen's own finished document; only asked for when the screen needs one to itself. */
  document(): string | Promise<string>
  /** Given while the screen may only lack its next file: stands in for it where it can't be built. */
  accepted?: (() => string | undefined) | undefined
}

export interface PageBundleInput {
  workspaceRoot: string
  stampSource?: boolean
  layout: { width: number; height: number }
  screens: PlacedScreen[]
}

export interface PageBundle {
  document: string
  /** The ids of the screens that became frames. */
  embedded: string[]
  warnings: BundleDiagnostic[]
}

interface ScreenModule {
  id: string
  sourcePath: string
  file: string
  source: string
  darkMode: boolean
}

export async function bundlePageEntry(input: PageBundleInput): Promise<PageBundle> {
  const { absoluteRoot, workspaceRealRoot } = workspaceRoots(input.workspaceRoot)
  const stampSource = input.stampSource === true
  const found = input.screens.flatMap(screen => screenModule(absoluteRoot, screen, stampSource) ?? [])
  const { policy, build, modules, failures } = await buildShared(found, modules => ({
    workspaceRoot: absoluteRoot,
    workspaceRealRoot,
    trustedRoots: trustedPackageRoots(),
    entryPath: path.join(absoluteRoot, PAGE_ENTRY),
    entrySource: '',
    virtualSource: pageEntryModule(modules),
    extraSources: new Map(modules.map(({ file, source }) => [file, source])),
    stampSource,
  }))
  const { styles, stylesOf } = await buildScreenStyles(policy, build.inputs)

  const shared = new Map(modules.map(module => [module.id, module]))
  const hostOf = async (screen: PlacedScreen): Promise<PageHost> => {
    const { id, x, y, width, height, windowHeight = height, device, tabTitle, name } = screen
    const place = { id, x, y, width, height }
    const title = tabTitle ?? name
    const chrome = deviceChromeMetrics(device, place, title)
    const module = shared.get(id)
    if (module)
      return { ...place, windowHeight, chrome, styles: stylesOf(module.file), lightOnly: !module.darkMode }
    const framed = (document: string): PageHost => {
      const lightOnly = !knowsDarkMode(absoluteRoot, screen.sourcePath)
      // The frame's own document draws its device.
      const own = withOwnWindow(document, windowHeight, height)
      const presented = presentDeviceDocument(own, device, place, title)
      return { ...place, chrome, embedded: embeddedDocument(presented, lightOnly), lightOnly }
    }
    try {
      const failure = failures.get(id)
      if (failure) throw failure
      return framed(await screen.document())
    } catch (error) {
      if (!entryAt(path.join(absoluteRoot, screen.sourcePath))) return { ...place, unwritten: true }
      if (screen.accepted) {
        failures.delete(id)
        const accepted = screen.accepted()
        return accepted === undefined ? { ...place, unwritten: true } : framed(accepted)
      }
      const failure = asLiveError(error, screen.sourcePath)
      failures.set(id, failure)
      return { ...place, failure: redactedFailure(failure, { workspaceRoot: absoluteRoot }) }
    }
  }
  const hosts = await Promise.all(input.screens.map(hostOf))
  const failure = failures.get(hosts[0]?.id ?? '')
  if (failure && failures.size === hosts.length) throw failure
  return {
    document: pageDocument({
      head: previewHead(baseHrefOf(policy)),
      styles,
      javascript: build.javascript,
      layout: input.layout,
      hosts,
    }),
    embedded: hosts.flatMap(host => (host.embedded === undefined ? [] : [host.id])),
    warnings: build.warnings,
  }
}

/** A frame inherits the page's policy, which names the project; the document's own would speak of no project. */
const embeddedDocument = (document: string, lightOnly: boolean) =>
  insertFirstInHead(
    withoutOwnPolicy(document),
    `<script data-quorvane-embedded${lightOnly ? '="light"' : ''}>${EMBEDDED_SCREEN_SCRIPT}</script>`,
  )

/** Nothing for a screen that can't share a document; the document of its own says what is wrong with one. */
function screenModule(root: string, screen: PlacedScreen, stamp: boolean): ScreenModule | undefined {
  validateSourcePath(screen.sourcePath)
  try {
    return readScreenModule(root, screen, stamp)
  } catch {
    return undefined
  }
}

function readScreenModule(
  root: string,
  { id, sourcePath }: PlacedScreen,
  stamp: boolean,
): ScreenModule | undefined {
  const file = path.join(root, sourcePath)
  if (!isScriptEntry(sourcePath) || !isInside(root, file) || !entryAt(file)?.isFile()) return undefined
  assertNoWorkspaceSymlinks(root, file)
  const raw = readModuleText(file)
  if (isSelfMounted(raw)) return undefined
  const { ownDocument, darkMode } = screenNeeds(root, file)
  if (ownDocument) return undefined
  return {
    id,
    sourcePath,
    file,
    source: prepareModuleSource(sourcePath, runnable(root, file, raw, stamp)),
    darkMode,
  }
}

/** Each screen's module is run on its own: one that fails at once leaves the others standing. */
const pageEntryModule = (modules: ScreenModule[]) => `import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
(${MOUNT_SCREENS_FUNCTION})({ createElement, createRoot }, [
${modules.map(({ id, sourcePath }) => `[${JSON.stringify(id)}, () => require(${JSON.stringify(`./${sourcePath}`)})],`).join('\n')}
]);
`
