import { expect, it } from 'vitest'
import { pastedFiles } from './file-kinds.ts'
import { stageFiles } from './stage-files.ts'

const MIB = 1024 ** 2
const file = (name: string, type = '', mib = 0) =>
  Object.defineProperty(new File([], name, { type }), 'size', { value: mib * MIB })
const many = (count: number, name: string, type = '') =>
  Array.from({ length: count }, (_, index) => file(`${index}-${name}`, type))
const stage = (files: File[], allowDocuments = true) => {
  const { shots, errors } = stageFiles([], files, allowDocuments, ({ name }) => `blob:${name}`)
  return { names: shots.map(shot => shot.file.name), errors }
}

it.each([
  ['a.png', 'image/png', 5, null],
  ['a.png', 'image/png', 5.1, 'image exceeds 5 MiB.'],
  ['a.svg', 'image/svg+xml', 0, 'unsupported image format.'],
  ['photo.HEIC', '', 0, null],
  ['README.MD', '', 0, null],
  ['a.pdf', 'application/pdf', 20.1, 'file exceeds 20 MiB.'],
  ['a.zip', 'application/zip', 0, 'unsupported file type.'],
  ['Makefile', '', 0, 'unsupported file type.'],
])('stages %s (%s, %d MiB) or says why not', (name, type, mib, reason) => {
  const staged = stage([file(name, type, mib)])
  expect(staged).toEqual(
    reason ? { names: [], errors: [`${name}: ${reason}`] } : { names: [name], errors: [] },
  )
})

it('keeps to the limits of one message, file by file', () => {
  expect(stage([...many(7, 'a.pdf'), file('b.png', 'image/png')])).toMatchObject({
    names: { length: 7 },
    errors: ['6-a.pdf: at most 6 files per message.'],
  })
  const full = [...many(12, 'a.png', 'image/png'), ...many(6, 'a.pdf')]
  expect(stage([...full, file('c.png', 'image/png')]).errors).toEqual([
    'c.png: at most 18 attachments per message.',
  ])
  const large = ['a.pdf', 'b.pdf', 'c.pdf', 'd.txt'].map((name, index) =>
    file(name, '', index === 3 ? 1 : 19),
  )
  expect(stage(large)).toEqual({
    names: ['a.pdf', 'b.pdf', 'd.txt'],
    errors: ['c.pdf: attachments exceed 50 MiB total.'],
  })
})

it('takes any image and nothing else where documents have no place', () => {
  const given = [file('a.svg', 'image/svg+xml'), file('a.pdf'), ...many(12, 'b.png', 'image/png')]
  expect(stage(given, false)).toMatchObject({
    names: { length: 12 },
    errors: ['11-b.png: at most 12 attachments per message.'],
  })
})

const MAP = '<img src="https://harbour.example/map.png">'
it.each([
  ['cells of a spreadsheet', 'Berths\t45', '<table><tr><td>Berths</td><td>45</td></tr></table>', 0],
  ['a chart', '', '<img src="file:///chart.png">', 1],
  ['a picture of a page', '', `<meta charset="utf-8">${MAP}`, 1],
  ['a picture with what stands beneath it', 'The harbour', `${MAP}<p>The harbour</p>`, 1],
  ['a file from its folder', 'map.png', '', 1],
  ['a screenshot', '', '', 1],
])('takes out of a paste what was copied: %s', (_, text, html, count) => {
  const getData = (type: string) => (type === 'text/html' ? html : text)
  const data = { files: [file('image.png', 'image/png')], getData } as unknown as DataTransfer
  expect(pastedFiles(data)).toHaveLength(count)
})
