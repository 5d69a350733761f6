/*
 * Pins how a generated document is confined to one project and how quorvane-studio addresses are
 * answered. The first tests work on plain strings: the policy text, the project read from an
 * address or a marked base, then the removal of foreign authority and the insertion of the policy.
 * The last group uses a real store in a temporary folder, where files are committed and then
 * changed so that live and committed answers differ. Its tests share that store, and the one that
 * damages a blob has to run after those that read the commit.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { PAGE_BRIDGE_SCRIPT } from '../built-scripts/page-scripts.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import {
  resolveCommittedAsset,
  responseForCanvasFrame,
  responseForCommittedAsset,
  responseForWorkspaceAsset,
} from './answers.ts'
import { workspaceDocumentCsp } from './document-policy.ts'
import {
  buildWorkspaceCanvasDocument,
  markedWorkspaceSetId,
  stripWorkspaceAuthority,
} from './secure-document.ts'
import { workspaceSetIdFromUrl } from './studio-address.ts'

/**
 * Written out in full instead of being built from the code under test, so a change to any
 * directive shows up here. Later tests swap set-a for their own id.
 */
const OWN_POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' quorvane-studio://set-a; style-src 'unsafe-inline' quorvane-studio://set-a; img-src data: blob: quorvane-studio://set-a; font-src data: quorvane-studio://set-a; media-src data: blob: quorvane-studio://set-a; connect-src quorvane-studio://set-a; frame-src quorvane-studio://set-a; worker-src 'none'; object-src 'none'; base-uri quorvane-studio://set-a; form-action 'none'"
/**
 * connect-src, frame-src and base-uri have no source besides the project, so they spell out 'none'
 * here; the other directives merely lose the origin.
 */
const NO_POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; style-src 'unsafe-inline'; img-src data: blob:; font-src data:; media-src data: blob:; connect-src 'none'; frame-src 'none'; worker-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'"
const policy = (text: string) => `<meta http-equiv="Content-Security-Policy" content="${text}">`
/**
 * The data attribute is what makes a base count as the project's own. A base without it names no
 * project and is removed by the stripping.
 */
const base = (set: string) => `<base data-quorvane-workspace-base href="quorvane-studio://${set}/screens/">`

test('the policy of a document names its own project or nothing', () => {
  expect([workspaceDocumentCsp('set-a'), workspaceDocumentCsp(null)]).toEqual([OWN_POLICY, NO_POLICY])
  // The id is validated before it is joined into the policy, otherwise its semicolon would begin a
  // directive of its own.
  expect(() => workspaceDocumentCsp('set-a; script-src *')).toThrow('Invalid workspace set id')
})

// The scheme has no default port, so even :80 stays visible in the parsed URL and is refused. The
// last row has no scheme and does not parse at all.
test.each([
  ['quorvane-studio://set-a/x', 'set-a'],
  ['quorvane-studio://set-a:80/x', null],
  ['quorvane-studio://me@set-a/x', null],
  ['quorvane-studio://other/x', null],
  ['https://set-a/x', null],
  ['set-a', null],
])('%s belongs to %s', (address, setId) => {
  expect(workspaceSetIdFromUrl(address)).toBe(setId)
})

// An unreadable marked base counts as null and is not skipped, so it disagrees with set-a and the
// whole document belongs to no project. Bases inside comments and scripts are text, not tags.
test.each([
  ['one base', base('set-a'), 'set-a'],
  ['two of one project', base('set-a') + base('set-a').replace('screens', 'x'), 'set-a'],
  ['two projects', base('set-a') + base('set-b'), null],
  ['an unreadable one beside', `${base('set-a')}<base data-quorvane-workspace-base href="file:///x">`, null],
  ['look-alikes', `<!-- ${base('set-b')} --><script>${base('set-b')}</script>${base('set-a')}`, 'set-a'],
  ['an unmarked base', '<base href="quorvane-studio://set-a/">', null],
])('a document with %s', (_, document, setId) => {
  expect(markedWorkspaceSetId(document)).toBe(setId)
})

test('authority that a document brings is taken out, its text stays', () => {
  const kept = `<!-- ${policy('x')} --><script>'${policy('x')}'</script><meta charset="utf-8">`
  // Upper case and missing quotes must not hide the policy tag, and both bases go: one is
  // unmarked, the other names a different project.
  const brought = `<META HTTP-EQUIV=content-security-policy content="script-src *"><base href="https://a.example/">${base('set-b')}`
  // Only the marker of a bridge script is honoured. Its body and its other attributes are replaced
  // by the real bridge.
  const bridge = '<script async data-quorvane-page-bridge="">steal()</script>'
  expect(stripWorkspaceAuthority(kept + brought + base('set-a') + bridge, 'set-a')).toBe(
    `${kept}${base('set-a')}<script data-quorvane-page-bridge>${PAGE_BRIDGE_SCRIPT}</script>`,
  )
  // With no allowed project even a well-formed marked base is removed.
  expect(stripWorkspaceAuthority(base('set-a'), null)).toBe('')
})

test.each([
  [
    'a comment that mentions a head',
    `<!-- <head> --><html><head>${base('set-a')}</head>`,
    `<!-- <head> --><html><head>\n${policy(OWN_POLICY)}${base('set-a')}</head>`,
  ],
  ['no head', '<html lang="en"><p>', `<html lang="en">\n<head>\n${policy(NO_POLICY)}\n</head><p>`],
  [
    'neither',
    '<!doctype html>\n<p>',
    `<!doctype html>\n<html lang="en">\n<head>\n${policy(NO_POLICY)}\n</head>\n<body>\n<p>\n</body>\n</html>`,
  ],
])('the policy goes into the real head: %s', (_, document, secured) => {
  // No project is passed, so the policy follows the marked base: set-a in the first row, and the
  // policy without a project in the other two.
  expect(buildWorkspaceCanvasDocument(document)).toBe(secured)
})

test('a document built for a project keeps that project alone', () => {
  // The explicit id decides. Left to the bases, which disagree, the project would be null and both
  // would be stripped. The theme is injected before the policy, so the policy still ends up first
  // in the head.
  const secured = buildWorkspaceCanvasDocument(
    `<head>${base('set-b')}${base('set-a')}</head>`,
    { revision: 'r', css: 'p{}' },
    'set-a',
  )
  expect(secured).toBe(
    `<head>\n${policy(OWN_POLICY)}${base('set-a')}<style data-quorvane-theme data-revision="r">p{}</style></head>`,
  )
})

describe('answers of the scheme', () => {
  let folder: string
  let store: WorkspaceStore
  let setId: string
  // Nothing is escaped here; each caller writes its own percent escapes, since some of them are
  // the very thing tested.
  const address = (file: string) => `quorvane-studio://${setId}/${file}`
  const put = (file: string, text: string) => {
    const target = path.join(store.workspacePath(setId), file)
    fs.mkdirSync(path.dirname(target), { recursive: true })
    fs.writeFileSync(target, text)
  }

  beforeAll(() => {
    folder = fs.mkdtempSync(path.join(os.tmpdir(), 'assets-'))
    store = new WorkspaceStore(folder)
    setId = store.createSet('Project', 'acme').id
    put('screens/a b.png', 'committed')
    put('page.html', `<html><head>${policy('script-src *')}<p>`)
    // Only the image and the page written above are in this checkpoint; what follows changes the
    // working tree alone.
    commitWorkspace(store, setId, {
      instruction: '',
      receipt: '',
      reviewStatus: 'unreviewed',
      screens: [],
      projectionDocuments: {},
    })
    put('screens/a b.png', 'edited')
    put('notes.txt', 'x')
    // A publishable type that really exists, so the live answer to a path stepping out of screens/
    // cannot be refused merely because the file is missing.
    put('secret.png', 'x')
    put('.quorvane/canvases/x.json', '{}')
    // The link leads to a readable image inside the same project, yet an address through it has to
    // be blocked.
    fs.symlinkSync(store.workspacePath(setId, 'screens'), store.workspacePath(setId, 'linked'))
    // Named like an image, so the extension alone cannot rule it out.
    fs.mkdirSync(store.workspacePath(setId, 'folder.png'))
  })
  afterAll(() => fs.rmSync(folder, { recursive: true }))

  test('the working tree as it is now, the accepted checkpoint as it was', async () => {
    const live = responseForWorkspaceAsset(address('screens/a%20b.png'), store)
    expect([live.status, await live.text(), Object.fromEntries(live.headers)]).toEqual([
      200,
      'edited',
      {
        'access-control-allow-origin': '*',
        'cache-control': 'no-store',
        'content-length': '6',
        'content-security-policy': "default-src 'none'",
        'content-type': 'image/png',
        'cross-origin-resource-policy': 'cross-origin',
        'x-content-type-options': 'nosniff',
      },
    ])
    // no-cache lets a copy be stored but revalidated before each use, while the live answer's
    // no-store forbids keeping one.
    const accepted = responseForCommittedAsset(address('screens/a%20b.png'), store)
    expect([await accepted.text(), accepted.headers.get('cache-control')]).toEqual(['committed', 'no-cache'])
    expect(resolveCommittedAsset(address('screens/a%20b.png'), store)).toMatchObject({
      bytes: 9,
      sha256: 'cc962289af2873dd6dad32931554372a7d2d2de5bd5859c8265eb58b5197a88e',
    })
  })

  test('pages are secured in text and header', async () => {
    const own = OWN_POLICY.replaceAll('set-a', setId)
    for (const answer of [responseForWorkspaceAsset, responseForCommittedAsset]) {
      // The page has no base, so the project in the expected policy can only come from the
      // address. Its own "script-src *" must be gone from the text.
      const response = answer(address('page.html'), store)
      expect(response.headers.get('content-security-policy')).toBe(own)
      expect(await response.text()).toBe(`<html><head>\n${policy(own)}<p>`)
    }
    // No store is passed, so the loader is served for any well-formed id, whether or not such a
    // project exists.
    const loader = responseForCanvasFrame('set-unknown')
    expect([loader.status, loader.headers.get('content-security-policy')]).toEqual([
      200,
      OWN_POLICY.replaceAll('set-a', 'set-unknown'),
    ])
  })

  test.each([
    ['a query', 'secret.png?v=2'],
    ['a step out', 'screens/..%2Fsecret.png'],
    ['a step out of the tree', '..%2F..%2Fset.json'],
    ['a backslash', 'a%5Cb.png'],
    ['a broken escape', '%zz.png'],
    ['a hidden file', '.quorvane/canvases/x.json'],
    ['an unpublished type', 'notes.txt'],
    ['no file', ''],
    ['a missing file', 'none.png'],
    ['a folder', 'folder.png'],
    ['a link', 'linked/a%20b.png'],
  ])('%s is blocked without a reason', async (_, file) => {
    // Both answers use the same status and body for every row, so a caller cannot tell a missing
    // file from a forbidden one.
    for (const answer of [responseForWorkspaceAsset, responseForCommittedAsset]) {
      const response = answer(address(file), store)
      expect([response.status, await response.text(), response.headers.get('cache-control')]).toEqual([
        403,
        'Blocked',
        'no-store',
      ])
    }
  })

  test('a damaged blob is never served', () => {
    const { sha256 } = resolveCommittedAsset(address('screens/a%20b.png'), store)
    const blob = store.checkpointPath(setId, 'blobs', sha256)
    fs.chmodSync(blob, 0o600)
    // Same length as 'committed', nine bytes, so only the hash can reveal the change.
    fs.writeFileSync(blob, 'Committed')
    expect(() => resolveCommittedAsset(address('screens/a%20b.png'), store)).toThrow(
      'Committed asset blob hash mismatch',
    )
    expect(responseForCommittedAsset(address('screens/a%20b.png'), store).status).toBe(403)
    // A well-formed id without a project is answered with 403 too; the failure does not escape as
    // an exception.
    expect(responseForWorkspaceAsset('quorvane-studio://set-none/a.png', store).status).toBe(403)
  })
})
