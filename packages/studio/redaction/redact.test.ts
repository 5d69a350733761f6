import { describe, expect, test } from 'vitest'
import { getHtmlAttribute } from './attribute.ts'
import {
  previewRequestLabel,
  redactDiagnosticText,
  redactedFailure,
  workspaceDiagnosticPath,
} from './redact.ts'

const root = '/home/ada/studio/set-1/workspace'
const long = `https://a.example/${'x'.repeat(495)}`

test.each([
  [undefined, '<workspace-entry>'],
  ['', '<workspace-entry>'],
  [root, '<workspace-entry>'],
  ['screens/home.tsx', 'screens/home.tsx'],
  [`${root}/screens/../a.tsx`, 'a.tsx'],
  [`${root}/..a.tsx`, '..a.tsx'],
  ['/home/ada/studio/set-1', '<external-module>'],
  [`${root}-2/a.tsx`, '<external-module>'],
])('a diagnostic names %s as %s', (file, label) => {
  expect(workspaceDiagnosticPath(file, root)).toBe(label)
})

test.each([
  ['file:///tmp/document.html', '<preview-document>'],
  ['not an address', '<blocked-request>'],
  ['data:IMAGE/PNG;base64,AAAA', '<data:image/png>'],
  ['data:,hello', '<data>'],
  [`file://${root}/img/a%20b.png`, 'img/a b.png'],
  [`file://${root}`, '<workspace-root>'],
  ['file:///etc/passwd', '<blocked-file>'],
  ['https://ada:pw@a.example/x/y?key=1#z', 'https://a.example/x/y'],
  [long.slice(0, 512), long.slice(0, 512)],
  [long, 'https://a.example/<bounded-path>'],
  ['blob:null/1', '<blocked-blob>'],
  ['quorvane-studio://set-1/a.png', '<blocked-quorvane-studio>'],
])('a request for %s is labelled %s', (url, label) => {
  expect(previewRequestLabel(url, root, 'file:///tmp/document.html')).toBe(label)
})

test('a file address without a working tree names nothing', () => {
  expect(previewRequestLabel(`file://${root}/a.png`, null)).toBe('<blocked-file>')
})

describe('free text', () => {
  test.each([
    [`at ${root}/screens/home.tsx:3`, 'at <workspace>/screens/home.tsx:3'],
    [`in ${root}/home/tmp/a.tsx`, 'in <workspace>/home/tmp/a.tsx'],
    ['open /Users/ada/secret.txt, then', 'open <host-path>, then'],
    ['open /srv/data/x and x@/home/ada/y', 'open <host-path> and x@<host-path>'],
    ['C:\\Users\\ada\\a.txt and "D:/x"', '<host-path> and "<host-path>"'],
    ['from \\\\server\\share\\a.txt', 'from <host-path>'],
    [`load file://${root}/a.png or file:///etc/passwd`, 'load a.png or <blocked-file>'],
    ['image data:Image/PNG;base64,AAAA/home/x is broken', 'image <data:image/png> is broken'],
    ['data:text/html,<a/href=https://a.example/x>', '<data:text/html>'],
    [
      'see https://a.example/home/ada/c:/x?q=/tmp/y#z (http://b.example/opt/)',
      'see https://a.example/home/ada/c:/x?q=/tmp/y#z (http://b.example/opt/)',
    ],
    ['screens/home/Card.tsx is missing', 'screens/home/Card.tsx is missing'],
    ['Expected ">" but found "/" or "/>" and / or', 'Expected ">" but found "/" or "/>" and / or'],
    ['preview://doc failed', '<preview-document> failed'],
  ])('%s', (text, redacted) => {
    const options = { workspaceRoot: root, previewDocumentUrl: 'preview://doc' }
    expect(redactDiagnosticText(text, options)).toBe(redacted)
    expect(redactDiagnosticText(redacted, options)).toBe(redacted)
  })
})

test.each([
  ['ENOSPC: no space left on device, write', 'The disk is full. Free some space, then try again.'],
  [`ENOENT: no such file or directory, open '${root}/lib/a b.css'`, 'The file lib/a b.css is missing.'],
  ["ENOENT: no such file or directory, open '/srv/x'", 'A file or folder that it needs is missing.'],
  [
    `Export failed: EEXIST: file already exists, rename '${root}/a' -> '/tmp/b'`,
    'Export failed: Another file or folder is in the way.',
  ],
  ['ENOVEL: something else, open', 'ENOVEL: something else, open'],
])('%s is told as “%s”', (message, told) => {
  expect(redactedFailure(new Error(message), { workspaceRoot: root })).toBe(told)
})

test.each([
  [' href="a b>" x', 'href', 'a b>'],
  [' data-mark HREF=a', 'data-mark', ''],
  [' data-mark HREF=a', 'href', 'a'],
  [" href = 'one' href=two", 'href', 'one'],
  [' title="href=no"', 'href', null],
  [' href="never closed', 'href', 'never closed'],
  ['', 'href', null],
  [' = x href=1', 'href', '1'],
])('%s has %s = %s', (attributes, name, value) => {
  expect(getHtmlAttribute(attributes, name)).toBe(value)
})
