import { expect, it } from 'vitest'
import { compared } from './compared.ts'

const scene = { id: 'a', title: 'Dawn', prompt: 'Sails', caption: '' }
const video = { revision: 1, title: 'Harbour', scenes: [scene, { ...scene, id: 'b', title: 'Noon' }] }

it.each<[string, typeof video, string, string]>([
  ['a field', { ...video, title: 'Pier' }, 'Title\nPier', 'Title\nHarbour'],
  [
    'a field of one entry in a list',
    { ...video, scenes: [{ ...scene, prompt: 'Gulls' }, video.scenes[1]!] },
    'Scenes · Dawn · Prompt\nGulls',
    'Scenes · Dawn · Prompt\nSails',
  ],
  ['what is in a list', { ...video, scenes: [scene] }, 'Scenes\nDawn', 'Scenes\nDawn\nNoon'],
  ['nothing but the revision', { ...video, revision: 2 }, '', ''],
])('tells two versions apart by %s', (_, mine, own, other) => {
  expect(compared({ mine, theirs: video })).toEqual({ mine: own, theirs: other })
})
