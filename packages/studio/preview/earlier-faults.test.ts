/*
 * Pins down which faults of a preview count as new when withoutEarlierFaults compares it with
 * previews from before a change. Small builders turn short lists of findings, errors and blocked
 * addresses into full results, and tables of cases name what must be left over. The function takes
 * the present result first, then the earlier one, then optionally a second earlier look and a
 * later look at the present page. The later tables depend on those last two.
 */
import { expect, test } from 'vitest'
import type { DesignCheckFinding, DesignCheckRule } from '../checks/design-checks.ts'
import { withoutEarlierFaults } from './earlier-faults.ts'
import type { PreviewResult } from './preview.ts'

interface Faults {
  findings?: DesignCheckFinding[]
  errors?: string[]
  blocked?: string[]
}

/**
 * Only errors and blocked files make a result not ok; findings alone leave it ok, though they are
 * counted as blocking.
 */
const preview = ({ blocked = [], errors = [], findings = [] }: Faults): PreviewResult => ({
  ok: !errors.length && !blocked.length,
  sourcePath: 'index.html',
  document: '',
  tokenErrors: [],
  domOutline: '',
  consoleErrors: errors.map(message => ({ level: 'error', message })),
  assetErrors: blocked.map(url => ({ url, status: 0, type: 'image' })),
  checks: {
    findings,
    inventory: { fontFamilies: [], fontSizes: [], fontWeights: [], textColors: [], surfaceColors: [] },
    counts: { text: 0, interactive: 0, blocking: findings.length, advisory: 0 },
    truncated: false,
  },
  metrics: { nodes: 1, width: 1440, height: 900, loadMs: 1 },
})

/**
 * Takes the rule and the wording first, then the place and the measured value. The value ends up
 * only inside the detail text, so a comparison of sizes or ratios has to read it from there.
 */
const finding =
  (rule: DesignCheckRule, measured: (value: string) => string) =>
  (selector: string, text: string, value: string): DesignCheckFinding => ({
    ...{ rule, severity: 'blocking', selector, text },
    detail: measured(value),
  })
const pale = finding('text-contrast', value => `${value} at 16px/400; needs 4.5:1`)
const small = finding('hit-target', size => `${size}px; the minimum is 24x24 and 24x24 is expected here`)
const wide = finding(
  'horizontal-overflow',
  to => `reaches ${to}px in a 1440px viewport; the page is ${to}px wide`,
)

const GREY = '2.85:1 for #999999 on #ffffff'

// The last column holds indexes into the present findings. Small drifts are old faults: a contrast
// of 2.60 after 2.85, or a width of 1710 after 1700. A clear worsening is new: 1.10 after 2.85, or
// 2400 after 1700. With three pale texts against two, Milk and Tea find their earlier partners by
// text, so New is left over although it comes first.
test.each<[string, before: DesignCheckFinding[], now: DesignCheckFinding[], fresh: number[]]>([
  ['other words', [pale('h1', 'Tea', GREY)], [pale('h1', 'Coffee', GREY)], []],
  ['another class', [pale('p', 'Tea', GREY)], [pale('p.lead', 'Tea', GREY)], []],
  [
    'a slightly other ground',
    [pale('p', 'Tea', GREY)],
    [pale('p', 'Tea', '2.60:1 for #999999 on #f5f5f5')],
    [],
  ],
  [
    'colours that hide it',
    [pale('p', 'Tea', GREY)],
    [pale('p', 'Tea', '1.10:1 for #999999 on #a0a0a0')],
    [0],
  ],
  [
    'the same fault on one element more',
    [pale('p', 'Tea', GREY), pale('p', 'Milk', GREY)],
    [pale('p', 'New', GREY), pale('p', 'Milk', GREY), pale('p', 'Tea', GREY)],
    [0],
  ],
  [
    'the fault mended here and made there',
    [pale('h2.old', 'Tea', GREY)],
    [pale('footer', 'Imprint', GREY.replace('ffffff', 'fefefe'))],
    [0],
  ],
  ['a longer word in a small link', [small('a', 'Tea', '22x18')], [small('a', 'Tea and milk', '80x18')], []],
  ['a link that shrinks', [small('a', 'Tea', '22x18')], [small('a', 'Tea', '22x8')], [0]],
  ['a page that is as wide as before', [wide('table', '', '1700')], [wide('table', '', '1710')], []],
  ['a page that is much wider', [wide('table', '', '1700')], [wide('table', '', '2400')], [0]],
])('%s', (_, before, now, fresh) => {
  // The present result goes first, the earlier one second.
  const result = withoutEarlierFaults(preview({ findings: now }), preview({ findings: before }))
  expect(result.checks?.findings).toEqual(fresh.map(index => now[index]))
  // What is taken out must turn up under earlierFaults, which may be absent when nothing was taken
  // out.
  expect(result.earlierFaults?.findings ?? []).toHaveLength(now.length - fresh.length)
})

test('errors are known by their words, files by their addresses', () => {
  // The script line stands in the second line of the message, so an edit that shifts the code
  // changes the message but not its first line.
  const error = (message: string, line: number) => `Uncaught ${message}\n    at js/shop.js:${line}:9`
  const before = preview({ errors: [error('a is null', 3), error('tick', 9)], blocked: ['img/a.png'] })
  // The tick error comes twice with the very same text and still counts as known, and so does the
  // repeated image.
  const moved = preview({
    errors: [error('a is null', 5), error('tick', 11), error('tick', 11)],
    blocked: ['img/a.png', 'img/a.png'],
  })
  expect(withoutEarlierFaults(moved, before)).toMatchObject({ ok: true, consoleErrors: [], assetErrors: [] })
  // Here the same words come from two script lines, 5 and 20. One earlier error accounts for only
  // one of them, so the second is new.
  const more = preview({
    errors: [error('a is null', 5), error('a is null', 20)],
    blocked: ['img/a.png', 'img/b.png'],
  })
  // The reason counts what is left over, not the two errors and two files that went in.
  expect(withoutEarlierFaults(more, before)).toMatchObject({
    ok: false,
    reason: '1 console/load errors; 1 blocked assets',
    consoleErrors: [{ message: error('a is null', 20) }],
    assetErrors: [{ url: 'img/b.png' }],
  })
})

const asked = (address: string) => `Connecting to '${address}': a design works from its own files alone.`
const poll = (id: string) => asked(`https://a.example/socket.io/?EIO=4&t=${id}`)
const font = (family: string) => asked(`https://a.example/css?family=${family}`)
const beacon = (id: number) => `https://a.example/seen/${id}`
const [tea, milk] = [pale('p', 'Tea', GREY), pale('p', 'Milk', GREY)]

// What differs between the two earlier looks is expected to vary again: after t=a and t=b, t=c is
// old. What was equal in both is steady, so Inter in place of Lato is new. Clock times are the
// exception and pass even when both looks show the same one. A fault seen in just one of the looks
// is known as well.
test.each<[string, first: Faults, second: Faults, now: Faults, fresh: unknown[]]>([
  [
    'a request with another query each time, however often it is tried',
    { errors: [poll('a')] },
    { errors: [poll('b')] },
    { errors: [poll('c'), poll('d'), poll('e'), asked('https://a.example/new?t=f')] },
    [asked('https://a.example/new?t=f')],
  ],
  [
    'ids in errors and addresses',
    { errors: ['Stream 0x1f failed'], blocked: [beacon(1)] },
    { errors: ['Stream 0x2a failed'], blocked: [beacon(2)] },
    { errors: ['Stream 0x3c failed', 'Cart 3 failed'], blocked: [beacon(3)] },
    ['Cart 3 failed'],
  ],
  [
    'a clock that stood still for both looks',
    { errors: ['[9:41:07] Offline', poll('1790000000')] },
    { errors: ['[9:41:07] Offline', poll('1790000000')] },
    { errors: ['[9:59:59] Offline', '[10:00:00] Offline', poll('1790000060')] },
    [],
  ],
  [
    'another query or number in place of a steady one',
    { errors: [font('Lato')], blocked: ['img/1.png'] },
    { errors: [font('Lato')], blocked: ['img/1.png'] },
    { errors: [font('Inter')], blocked: ['img/2.png'] },
    [font('Inter'), 'img/2.png'],
  ],
  [
    'what comes late or passes, and one more like it',
    { errors: ['Early'], findings: [tea] },
    { blocked: ['img/1.png'], findings: [tea] },
    { errors: ['Early'], blocked: ['img/1.png', 'img/2.png'], findings: [tea, milk] },
    ['img/2.png', milk],
  ],
])('after a second look: %s', (_, first, second, now, fresh) => {
  const result = withoutEarlierFaults(preview(now), preview(first), preview(second))
  // Errors, addresses and findings are joined in this order, so the expected lists mix strings and
  // findings.
  expect([
    ...result.consoleErrors.map(({ message }) => message),
    ...result.assetErrors.map(({ url }) => url),
    ...result.checks!.findings,
  ]).toEqual(fresh)
})

const page = (to: number) =>
  finding('horizontal-overflow', to => `the page is ${to}px wide`)('html', '', `${to}`)
const over = finding('overlapping-text', text => `overlaps p "${text}" on the same surface`)

// The rested findings come from a later look at the same page. A width of 25964 that settles at
// the earlier 11853 is no fault, but one that stays is. Milk is gone by the later look and yet
// counts, because no earlier finding was of its rule.
test.each<[string, now: DesignCheckFinding[], rested: DesignCheckFinding[], fresh: number[]]>([
  ['moves as before', [page(25964), over('h1', 'New', 'Tea')], [page(11853)], []],
  ['is wider for good', [page(25964)], [page(25964)], [0]],
  ['has a new pale text besides', [page(25964), milk], [page(11853), milk], [1]],
  ['has a kind of fault that it never had', [milk], [], [0]],
])('a page that %s', (_, now, rested, fresh) => {
  // Serves as both earlier looks, so nothing in it appears to vary.
  const before = preview({ findings: [page(11853), over('b', 'Old', 'Tea')] })
  const result = withoutEarlierFaults(
    preview({ findings: now }),
    before,
    before,
    preview({ findings: rested }),
  )
  expect(result.checks?.findings).toEqual(fresh.map(index => now[index]))
})

test('a change isn’t held to a comparison that didn’t come about', () => {
  // A page that failed to load has no checks, so the field is removed rather than left empty.
  const { checks: _, ...unseen } = preview({
    errors: ['Load failed: The page did not load within 20 seconds'],
  })
  const now = { findings: [pale('p', 'Tea', GREY)], errors: ['Uncaught old'], blocked: ['img/a.png'] }
  // With nothing to compare against, findings, errors and blocked files are all let through.
  expect(withoutEarlierFaults(preview(now), unseen)).toMatchObject({ ok: true, checks: { findings: [] } })
  // The other way round, a page that fails only now stays a failure.
  const stuck = preview({ errors: ['Load failed: The page did not answer within 10 seconds'] })
  expect(withoutEarlierFaults(stuck, preview({}))).toMatchObject({ ok: false })
})

test('a reader is told a few of many new faults', () => {
  const many = Array.from({ length: 40 }, (_, index) => pale('p', `Text ${index}`, GREY))
  // Without any earlier result all 40 are new. The list is cut to 12, the blocking count follows
  // the cut list, and truncated tells that there were more.
  const { checks } = withoutEarlierFaults(preview({ findings: many }), undefined)
  expect(checks).toMatchObject({ counts: { blocking: 12 }, truncated: true })
  expect(checks?.findings).toHaveLength(12)
})
