import { expect, test } from 'vitest'
import type { CreatorInput, TurnSeed } from '../creator.ts'
import { authorPrompt, documentsPromptLine, turnSeedText } from './author-prompt.ts'
import { designCraftGuidance } from './craft-guidance.ts'

const prompt = (input: Partial<CreatorInput> = {}) =>
  authorPrompt({
    setId: 'set-1',
    workspaceRoot: '/tree',
    instruction: 'Design a shop',
    modelId: 'claude-code:claude-opus-5-5',
    history: [],
    contextPacket: null,
    artifactDesignMd: null,
    ...input,
  })
const seed: TurnSeed = { changedPaths: [], pageIds: [], lastReviewStatus: 'passed', lastReviewSummary: null }

test('puts what was said and supplied behind its headings', () => {
  const history = Array.from({ length: 12 }, (_, n) => ({
    role: 'user',
    content: `${n}:${'x'.repeat(9000)}`,
  }))
  const full = prompt({ history, contextPacket: 'PACKET', artifactDesignMd: 'RULES' })
  expect(full).toContain('\n\nUser instruction:\nDesign a shop\n\nRecent conversation:\nuser: 4:xxx')
  expect(full).toContain('\n\nSupplied context packet:\nPACKET\n\nSupplied artifact DESIGN.md:\nRULES\n\n')
  expect(full.match(/x{7997}/g)).toHaveLength(8)
  expect(full).not.toMatch(/x{7999}/)

  expect(prompt()).not.toMatch(/Recent conversation:|Supplied|Since your last turn:\n/)
  const continued = prompt({ turnSeed: seed, contextPacket: 'PACKET' })
  expect(continued).toContain(
    '\n\nSince your last turn:\nChanged since then: nothing\nPages: none\nLast review: passed\n',
  )
  expect(continued).not.toContain('PACKET')
})

test('tells what changed since the last turn', () => {
  const foreign = Array.from({ length: 45 }, (_, n) => `f${n}`)
  const given = { ...seed, changedPaths: ['a', 'b'], pageIds: ['p'], lastReviewSummary: 'Good.' }
  expect(turnSeedText({ ...given, changedOnDisk: foreign })).toBe(
    [
      'Changed since then: a, b',
      'Pages: p',
      'Last review: passed — Good.',
      `Changed on disk since then, not by you: ${foreign.slice(0, 40).join(', ')}, and 5 more`,
    ].join('\n'),
  )
})

test('asks an attended author for no review', () => {
  expect(prompt()).toContain('submit_review')
  expect(prompt({ attended: true })).not.toContain('submit_review')
  expect(designCraftGuidance(true)).toMatch(/\n## Checking your work\n[^#]*$/)
  expect(designCraftGuidance(true)).not.toContain('submit_review')
  expect(designCraftGuidance(false)).toMatch(
    /^# Design craft\n[\s\S]*\n## Self-review before submit_review\n[^#]*$/,
  )
})

test('has a wish that the checks refuse answered before its repair, whose reply nobody reads', () => {
  const warning = 'the founder doesn’t see the reply to a repair'
  expect(prompt({ attended: true })).toContain(warning)
  expect(prompt({ attended: true, codeImport: true })).not.toContain(warning)
})

test.each([
  ['claude-code:claude-opus-5-5', true],
  ['deepseek:deepseek-flash', false],
  ['codex:gpt-6.2-sol', false],
])('lets %s hand on areas of a code import: %s', (modelId, fansOut) => {
  const text = prompt({ modelId, codeImport: true })
  expect(text.includes('screen-importer subagent')).toBe(fansOut)
  expect(text.includes('delegate, ')).toBe(!fansOut)
  expect(prompt({ modelId })).not.toContain('imports the product from its code')
})

test('counts only what the author can look at, and names the rest', () => {
  const image = { path: 'inline/image-1', name: 'a', mediaType: 'image/png' }
  const seen = { ...image, imageDataUrl: 'data:image/png;base64,AAAA' }
  const logo = { ...image, name: 'logo.svg', imageDataUrl: 'data:image/svg+xml;base64,AAAA' }
  expect(prompt({ attachments: [seen, image] })).toContain(
    '\n1 user-attached image reference(s) are available. Use list',
  )
  expect(prompt({ attachments: [logo] })).toMatch(
    /\nNo user-attached image references are available for this turn\. The founder attached logo\.svg too, /,
  )
  expect(prompt({ attachments: [seen] })).not.toContain('The founder attached')
  const document = { name: 'Brief.pdf', mediaType: 'application/pdf', bytes: Buffer.alloc(2048) }
  expect(documentsPromptLine([document, { ...document, name: 'b.txt', mediaType: 'text/plain' }])).toMatch(
    /^2 user-attached document\(s\) are in \.quorvane\/context\/attachments\/\. .*: Brief\.pdf \(PDF, 2 KB\); b\.txt \(Text, 2 KB\)\.$/,
  )
})

test('keeps the guidance short enough for the command line of Windows', () => {
  for (const attended of [true, false]) expect(designCraftGuidance(attended).length).toBeLessThan(24_000)
})
