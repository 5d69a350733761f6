// What belongs to a workspace's studio rather than to one project: theme, fonts, settings, the standing design document.
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import { jsonText, keepUnreadable } from '../workspace/files/json.ts'
import { SHA256 } from '../workspace/store/identifiers.ts'
import { type StoredTheme, ThemeFiles, writeStudioFile } from './files.ts'
import { isFontExtension } from './font-face.ts'

const settingsFile = z.record(z.string(), z.unknown())
/**
 * A file with another schemaVersion fails here and is then treated like an unreadable one.
 */
const promotionsFile = z.object({ schemaVersion: z.literal(1), items: z.unknown() })

export type StudioSettings = z.infer<typeof settingsFile>

export interface StudioStoreHooks {
  onThemeWritten?: () => void
}

export class StudioStore {
  readonly #root: string
  readonly #hooks: StudioStoreHooks
  readonly #theme: ThemeFiles

  constructor(root: string, hooks: StudioStoreHooks = {}) {
    this.#root = root
    this.#hooks = hooks
    this.#theme = new ThemeFiles(root)
    mkdirSync(root, { recursive: true })
  }

  rootPath = (): string => this.#root

  /**
   * Reading can also move files, since it finishes a write that was interrupted.
   */
  readThemeState = (): StoredTheme | null => this.#theme.read()

  writeThemeState(css: string, metadata: unknown) {
    this.#theme.write(css, metadata)
    // Runs after the new pair is in place; a failed write throws before this line and the hook
    // isn't called.
    this.#hooks.onThemeWritten?.()
  }

  /**
   * Replaces a pair set aside earlier and doesn't call onThemeWritten.
   */
  setThemeAside = () => this.#theme.setAside()

  /**
   * Both parts are checked before they become a file name. The extension brings its own dot. The
   * folder is created here, the file is not.
   */
  themeAssetPath(sha256: string, extension: string): string {
    if (!SHA256.test(sha256)) throw new Error('Invalid theme asset hash')
    if (!isFontExtension(extension)) throw new Error('Unsupported theme asset extension')
    const folder = path.join(this.#root, 'theme-assets')
    mkdirSync(folder, { recursive: true })
    return path.join(folder, sha256 + extension)
  }

  readSettings<T>(fallback: T): StudioSettings | T {
    return this.#readJson('settings.json', settingsFile) ?? fallback
  }

  /**
   * Merges the top level only: { a: { x: 1 } } patched with { a: { y: 2 } } leaves { a: { y: 2 }
   * }.
   */
  patchSettings(patch: StudioSettings) {
    const stored = this.#readJson('settings.json', settingsFile)
    // Must come before the write, which replaces the file. Empty but valid settings are an object,
    // not null, and don't get here.
    if (!stored) keepUnreadable(path.join(this.#root, 'settings.json'))
    this.#write('settings.json', jsonText({ ...stored, ...patch }))
  }

  readDesignDocMd(): string | null {
    const file = path.join(this.#root, 'design-doc.md')
    return existsSync(file) ? readFileSync(file, 'utf8') : null
  }

  writeDesignDocMd = (markdown: string) => this.#write('design-doc.md', markdown)

  readPromotions(fallback: unknown): unknown {
    // Items stored as null give the fallback too.
    return this.#readJson('promotions.json', promotionsFile)?.items ?? fallback
  }

  writePromotions(items: unknown) {
    // The stored list is read just to learn whether it is valid; the new items replace it whole.
    if (!this.#readJson('promotions.json', promotionsFile))
      keepUnreadable(path.join(this.#root, 'promotions.json'))
    const file = { schemaVersion: 1, updatedAt: new Date().toISOString(), items }
    this.#write('promotions.json', jsonText(file))
  }

  /**
   * A missing file, broken JSON and a failed schema all give null, so callers can't tell them
   * apart.
   */
  #readJson<T>(name: string, schema: z.ZodType<T>): T | null {
    try {
      return schema.parse(JSON.parse(readFileSync(path.join(this.#root, name), 'utf8')))
    } catch {
      return null
    }
  }

  #write(name: string, text: string) {
    // The folder may have been removed since the constructor made it.
    mkdirSync(this.#root, { recursive: true })
    writeStudioFile(this.#root, name, text, 'Studio file')
  }
}
