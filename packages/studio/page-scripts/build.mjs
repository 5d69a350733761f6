// Scripts that run inside studio documents are written here with types and shipped as text. The application's build
// runs this, and writes what changed. With --check it only says whether the built texts are current.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'

const here = import.meta.dirname ?? path.dirname(fileURLToPath(import.meta.url))
const root = path.resolve(here, '../../..')

async function script(entry, options) {
  const { outputFiles } = await build({
    absWorkingDir: here,
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
    minify: true,
    charset: 'utf8',
    tsconfig: path.join(root, 'tsconfig.renderer.json'),
    ...options,
  })
  return outputFiles[0].text.trimEnd()
}

/**
 * The text of a function expression that a document's own script calls with its values. The semicolon keeps the
 * script's "use strict" from being the function's directive, which rest parameters don't allow.
 */
const pageFunction = async (entry, name) =>
  `(...values)=>{;${await script(entry, { globalName: 'page' })}return page.${name}(...values)}`

const texts = {
  HTML_SCREEN_SCRIPT: await script('html-screen.ts'),
  EMBEDDED_SCREEN_SCRIPT: await script('embedded-screen.ts'),
  COMPONENT_SCREEN_SCRIPT: await script('component-screen.ts'),
  CANVAS_FRAME_SCRIPT: await script('canvas-frame.ts'),
  PREVIEW_DOCUMENT_SCRIPT: await script('preview-document.ts'),
  OWN_WINDOW_SCRIPT: await script('own-window.ts'),
  PAGE_SCOPE_SCRIPT: await script('page-scope.ts'),
  PAGE_BRIDGE_SCRIPT: await script('page-bridge.ts'),
  BROWSER_CHROME_FUNCTION: await pageFunction('browser-bar.ts', 'drawBrowserBar'),
  DEVICE_GROUND_FUNCTION: await pageFunction('device-ground.ts', 'keepGround'),
  PHONE_CHROME_FUNCTION: await pageFunction('phone-chrome.ts', 'drawPhoneChrome'),
  MOUNT_SCREENS_FUNCTION: await pageFunction('mount-screens.ts', 'mountScreens'),
  COLLECT_DESIGN_CHECKS_FUNCTION: await pageFunction('design-checks/collect.ts', 'collectDesignChecks'),
  SETTLE_DOCUMENT_FUNCTION: await pageFunction('preview-steps.ts', 'settleDocument'),
  ACTION_FUNCTION: await pageFunction('preview-steps.ts', 'act'),
  DOM_EVIDENCE_FUNCTION: await pageFunction('preview-steps.ts', 'domEvidence'),
  STILLNESS_FUNCTION: await pageFunction('preview-steps.ts', 'stillness'),
  VISIT_PAGE_FUNCTION: await pageFunction('whole-page.ts', 'visitPage'),
  POSE_PAGE_FUNCTION: await pageFunction('whole-page.ts', 'posePage'),
  END_POSE_FUNCTION: await pageFunction('whole-page.ts', 'endPose'),
}
const module = `// Built by packages/studio/page-scripts/build.mjs from the sources there; not written by hand.
// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the texts are scripts
${Object.entries(texts)
  .map(([name, text]) => `export const ${name} = ${JSON.stringify(text)}`)
  .join('\n')}
`
const harness = `// Built by packages/studio/page-scripts/build.mjs from canvas-harness there; not written by hand.
${await script('canvas-harness.ts', { minify: false })}
`

const built = [
  [path.join(here, '../built-scripts/page-scripts.ts'), formatted(module)],
  [path.join(root, 'resources/studio/quorvane-canvas.js'), harness],
]

function formatted(text) {
  const biome = path.join(root, 'node_modules/@biomejs/biome/bin/biome')
  return execFileSync(process.execPath, [biome, 'format', '--stdin-file-path=page-scripts.ts'], {
    cwd: root,
    input: text,
  }).toString()
}

// A clone may hold them with Windows' line ends, and Git refuses to update files that were written since.
const stale = built.filter(([file, text]) => readFileSync(file, 'utf8').replaceAll('\r\n', '\n') !== text)
if (stale.length && process.argv.includes('--check'))
  throw new Error('Built page scripts are stale: run node scripts/build.mjs')
for (const [file, text] of stale) writeFileSync(file, text)
