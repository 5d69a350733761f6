// A page of an export fetches its component runtime and compiles its scripts in the browser. The studio has neither
// a network nor that compiler, so the scripts are compiled here, once for all pages that share them.
import { posix } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { escapeAttribute } from '../html/escape.ts'
import { type HtmlTag, scanTags } from '../html/tags.ts'
import { isClaudeDesignHarness } from '../workspace/canvases/imported-scripts.ts'
import { compilePageScript } from './compile-script.ts'
import { isRemoteRef, placeInExport } from './export-folder.ts'
import { IMPORTED_JS_DIR, type ScriptStore } from './script-store.ts'

export interface PageScripts {
  html: string
  /** The export's script files that the page no longer reads itself. */
  handled: string[]
  needsReact: boolean
  /** The page drew the export tool's design canvas. */
  canvas: boolean
  warnings: string[]
}

const RUNTIME_COPY =
  /(?:react\.development\.js|react\.production\.min\.js|react-dom\.development\.js|react-dom\.production\.min\.js|babel\.min\.js)(?:[?#]|$)/i
const MENTIONS_REACT = /\bReact(?:DOM)?\b/
const USES_REACT = /ReactDOM\.|React\.createElement/

const scriptTag = (path: string, origin: string) =>
  `<script src="${path}" data-quorvane-imported="${escapeAttribute(origin)}"></script>`

export async function externalizePageScripts(
  html: string,
  readLocal: (path: string) => string | undefined,
  store: ScriptStore,
  pageStem: string,
): Promise<PageScripts> {
  const page = new PageRewriting(html, readLocal, store, pageStem)
  for (const tag of scanTags(html)) {
    const isScript = tag.kind === 'start' && tag.name === 'script' && tag.elementEnd > tag.contentEnd
    if (isScript) page.take(tag)
  }
  return page.finish()
}

interface Compilation {
  source: string
  name: string
  path: string
}

class PageRewriting {
  readonly #handled = new Set<string>()
  readonly #warnings: string[] = []
  readonly #compilations: Compilation[] = []
  #needsReact = false
  #canvas = false
  #inlineScripts = 0
  #copied = 0
  #result = ''

  constructor(
    private readonly html: string,
    private readonly readLocal: (path: string) => string | undefined,
    private readonly store: ScriptStore,
    private readonly pageStem: string,
  ) {}

  take(tag: HtmlTag): void {
    const replacement = this.#replacement(tag, this.html.slice(tag.end, tag.contentEnd))
    if (replacement === undefined) return
    this.#result += this.html.slice(this.#copied, tag.start) + replacement
    this.#copied = tag.elementEnd
  }

  async finish(): Promise<PageScripts> {
    for (const { source, name, path } of this.#compilations) {
      // A large export compiles for seconds: everything else goes on between two scripts.
      await setImmediate()
      this.store.files.set(path, compilePageScript(source, name, path))
    }
    const html = this.#result + this.html.slice(this.#copied)
    return {
      html,
      handled: [...this.#handled],
      needsReact: this.#needsReact || USES_REACT.test(html),
      canvas: this.#canvas,
      warnings: this.#warnings,
    }
  }

  /** What takes the element's place; nothing when it stays. */
  #replacement(tag: HtmlTag, body: string): string | undefined {
    const source = tag.attribute('src')
    const type = tag.attribute('type')?.trim().toLowerCase()
    const isJsx = type === 'text/babel'
    if (source === null) return isJsx ? this.#inline(body) : this.#keep(body)
    const ref = placeInExport(source.replace(/[?#].*$/s, ''))
    // A built application names its files from the root of its host, which the export's top stands for.
    if (isRemoteRef(source) || (source.startsWith('/') && this.readLocal(ref) === undefined)) {
      if (!RUNTIME_COPY.test(source))
        this.#warnings.push(`Removed remote script (the studio blocks the network): ${source.slice(0, 100)}`)
      return ''
    }
    if (body.trim()) return undefined
    if (type === 'module' && /\.(?:jsx|tsx?)$/i.test(ref) && this.readLocal(ref) !== undefined)
      throw new Error(`${ref} has to be built first. Import the folder that its build makes, often “dist”.`)
    return isJsx || /\.[jt]sx$/i.test(ref) ? this.#file(ref) : this.#keep(this.readLocal(ref) ?? '')
  }

  #keep(script: string): undefined {
    this.#needsReact ||= MENTIONS_REACT.test(script)
  }

  #inline(source: string): string {
    const name = `${this.pageStem}-inline`
    const path = this.store.claim(`${IMPORTED_JS_DIR}/${name}-${this.#inlineScripts++}.js`)
    this.#compile({ source, name, path })
    return scriptTag(path, 'inline')
  }

  #file(ref: string): string | undefined {
    const stored = this.store.byRef.get(ref)
    const source = stored ? '' : this.readLocal(ref)
    if (source === undefined) {
      this.#warnings.push(`Script not found in export: ${ref}`)
      return undefined
    }
    this.#handled.add(ref)
    this.#needsReact = true
    if (stored) return scriptTag(stored, ref)
    if (isClaudeDesignHarness(source)) {
      this.#canvas = true
      return ''
    }
    const path = this.store.claim(`${IMPORTED_JS_DIR}/${storedName(ref)}.js`)
    this.store.byRef.set(ref, path)
    this.#compile({ source, name: attributionLabel(ref), path })
    return scriptTag(path, ref)
  }

  #compile(compilation: Compilation): void {
    this.#needsReact = true
    this.#compilations.push(compilation)
  }
}

const storedName = (ref: string): string =>
  posix
    .parse(ref)
    .name.normalize('NFKD')
    .replace(/[^A-Za-z0-9.-]+/g, '-')
    .replace(/^-+|-+$/g, '') || 'script'

/** How a failure names the script. */
const attributionLabel = (ref: string): string =>
  posix
    .basename(ref)
    .normalize('NFKC')
    .replace(/[^A-Za-z0-9._@ ()-]+/g, '-')
    .slice(0, 100) || 'script'
