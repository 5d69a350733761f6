import { deflateRawSync } from 'node:zlib'
import {
  attachmentKindLabel,
  formatAttachmentSize,
  inferAttachmentMediaType,
} from '@shared/studio/attachment-kinds.ts'
import { expect, test } from 'vitest'
import { safeDocumentName } from './document-name.ts'
import { prepareAttachments } from './prepare.ts'
import { decodeXmlEntities, docxToText } from './word-text.ts'

const MIB = 1024 * 1024
const file = (name: string, contents: string | Buffer, mediaType = '') => ({
  name,
  mediaType,
  dataUrl: `data:application/octet-stream;base64,${Buffer.from(contents).toString('base64')}`,
})

/** An archive of one entry after another one, as writers make them that don't know the sizes beforehand. */
function archive(
  name: string,
  contents: string | Buffer,
  { method = 8, size = Buffer.from(contents).length } = {},
) {
  const data = method === 8 ? deflateRawSync(contents) : Buffer.from(contents)
  const entries = [
    { name: 'other.xml', data: Buffer.from('x'), method: 0 },
    { name, data, method },
  ]
  const locals: Buffer[] = []
  const central: Buffer[] = []
  let offset = 0
  for (const entry of entries) {
    const local = Buffer.alloc(30)
    local.writeUInt32LE(0x04034b50)
    local.writeUInt16LE(entry.method, 8)
    local.writeUInt16LE(entry.name.length, 26)
    local.writeUInt16LE(4, 28)
    const header = Buffer.alloc(46)
    header.writeUInt32LE(0x02014b50)
    header.writeUInt16LE(entry.method, 10)
    header.writeUInt32LE(entry.data.length, 20)
    header.writeUInt32LE(size, 24)
    header.writeUInt16LE(entry.name.length, 28)
    header.writeUInt32LE(offset, 42)
    central.push(header, Buffer.from(entry.name))
    const parts = [local, Buffer.from(entry.name), Buffer.alloc(4), entry.data]
    locals.push(...parts)
    offset += parts.reduce((sum, part) => sum + part.length, 0)
  }
  const end = Buffer.alloc(22)
  end.writeUInt32LE(0x06054b50)
  end.writeUInt16LE(entries.length, 10)
  end.writeUInt32LE(offset, 16)
  return Buffer.concat([...locals, ...central, end, Buffer.from('a comment')])
}

const word = (body: string, options = {}) =>
  archive('word/document.xml', `<w:document><w:body>${body}</w:body></w:document>`, options)
const paragraph = (text = '') => `<w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`

test.each([
  ['notes.txt', 'application/octet-stream', 'text/plain'],
  ['photo.HEIC', 'image/heic', 'image/heic'],
  ['plan', ' Application/PDF ', 'application/pdf'],
  ['archive.zip', 'application/zip', undefined],
  ['Makefile', '', undefined],
])('takes %s declared as "%s" for %s', (name, declared, mediaType) => {
  expect(inferAttachmentMediaType(name, declared)).toBe(mediaType)
})

test('names kinds and sizes', () => {
  expect(['image/heic', 'text/csv', 'font/woff2'].map(attachmentKindLabel)).toEqual(['Image', 'CSV', 'File'])
  expect([1023, 1536, 1.5 * MIB].map(formatAttachmentSize)).toEqual(['1023 B', '2 KB', '1.5 MB'])
})

test.each([
  ['../../outside/brief.pdf', 'brief.pdf'],
  ['C:\\plans\\brief.pdf', 'brief.pdf'],
  ['.env', 'env'],
  ['€€€', 'document'],
  ['Résumé (final).pdf', 'R-sum- -final-.pdf'],
  [`${'a'.repeat(200)}.pdf`, `${'a'.repeat(96)}.pdf`],
  [`a.${'b'.repeat(200)}`, `a.${'b'.repeat(98)}`],
  ['Taken.PDF', 'Taken-2.PDF'],
])('keeps %s as %s', (name, safe) => {
  expect(safeDocumentName(name, new Set(['taken.pdf']))).toBe(safe)
})

test('reads the text of a Word document', () => {
  const tabs = '<w:pPr><w:tabs><w:tab w:val="left" w:pos="720"/></w:tabs></w:pPr>'
  const body = `<w:p>${tabs}<w:r><w:t>Name</w:t><w:tab/><w:t>Ada &amp;amp; Bo</w:t><w:br w:type="page"/></w:r></w:p>`
  const document = word(`${body}${paragraph('  ')}${paragraph()}${paragraph()}${paragraph('End')}`)
  expect(docxToText(document, MIB)).toBe('Name\tAda &amp; Bo\n\nEnd')
  expect(docxToText(word(paragraph('Stored'), { method: 0 }), MIB)).toBe('Stored')
})

test.each([
  ['plain text', Buffer.from('not an archive')],
  ['an unknown compression', word(paragraph('x'), { method: 12 })],
  ['no text', word(paragraph())],
  ['another archive', archive('xl/workbook.xml', 'x')],
  ['a cut archive', word(paragraph('x')).subarray(0, 60)],
  ['more than its bound', word(paragraph('x'.repeat(MIB)))],
  ['a lie about its size', word(paragraph('x'.repeat(MIB)), { size: 10 })],
])('finds no text in %s', (_, document) => {
  expect(docxToText(document, MIB)).toBeUndefined()
})

test('decodes character references once', () => {
  expect(decodeXmlEntities('&#x41;&#66;&quot;&lt;&amp;lt;&#x26;gt;&LT;&#99999999;')).toBe(
    'AB"<&lt;&gt;&LT;\ufffd',
  )
})

test('sorts what came with a turn', () => {
  const brief = word(paragraph('Text'))
  const prepared = prepareAttachments([
    file('Brief.docx', brief),
    file('Brief.docx', brief),
    file('old.doc', 'binary'),
    file('fake.docx', 'plain'),
    file('shot.png', 'x'),
    file('empty.txt', ''),
    file('archive.zip', 'x'),
    { name: 'broken.txt', mediaType: '', dataUrl: 'data:text/plain,x' },
  ])
  expect(prepared.documents.map(({ name }) => name)).toEqual([
    'Brief.docx',
    'Brief.docx.md',
    'Brief-2.docx',
    'Brief-2.docx.md',
    'old.doc',
    'fake.docx',
  ])
  expect(Buffer.from(prepared.documents[1]!.bytes).toString()).toBe('Text\n')
  expect(prepared.images).toMatchObject([{ name: 'shot.png', mediaType: 'image/png' }])
  expect(prepared.rejected).toEqual(['empty.txt', 'archive.zip', 'broken.txt'])
})

test('takes documents of up to 20 MiB', () => {
  const most = Buffer.alloc(20 * MIB)
  expect(prepareAttachments([file('a.txt', most)]).documents).toHaveLength(1)
  expect(prepareAttachments([file('a.txt', Buffer.concat([most, Buffer.of(1)]))]).rejected).toEqual(['a.txt'])
})
