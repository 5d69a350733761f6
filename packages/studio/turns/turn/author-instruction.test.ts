import { MEDIA } from '@shared/studio/media.ts'
import { expect, test } from 'vitest'
import { canvasScreens } from '../../workspace/canvases/artboard-screens.ts'
import { authorInstruction } from './author-instruction.ts'

test('a designer on an imported canvas hears that no list of pages can hold it', () => {
  const artboards = [{ id: 'full', label: 'With plants', width: 390, height: 844 }]
  const registry = { sections: [{ id: 'shelf', artboards, notes: [] }], sources: {} }
  const acceptedScreens = canvasScreens('Shelf.html', registry, new Set())
  const instruction = authorInstruction({
    instruction: 'Now the next screen',
    picked: [],
    medium: MEDIA.mobile,
    entry: { ...acceptedScreens[0]!, projectionKind: 'checkpoint-document' },
    acceptedScreens,
    hasImportedReferences: true,
  })
  expect(instruction).toContain("`pages.json` can't list")
})
