import { expect, test } from 'vitest'
import { pressHeading, type Sort, sortRows } from './sort.ts'

const rows = [
  { name: 'Öst', fit: 5 },
  { name: 'Ada', fit: null },
  { name: 'Ben', fit: 20 },
  { name: 'Zoe', fit: 5 },
]
const columns = [
  { key: 'name', value: (row: (typeof rows)[number]) => row.name },
  { key: 'fit', numeric: true, value: (row: (typeof rows)[number]) => row.fit },
]

test.each<[Sort, string]>([
  [{ key: 'name', direction: 1 }, 'Ada Ben Öst Zoe'],
  [{ key: 'name', direction: -1 }, 'Zoe Öst Ben Ada'],
  // Nothing stands last either way, and equals keep their order.
  [{ key: 'fit', direction: -1 }, 'Ben Öst Zoe Ada'],
  [{ key: 'fit', direction: 1 }, 'Öst Zoe Ben Ada'],
  [{ key: 'removed', direction: 1 }, 'Ada Ben Öst Zoe'],
])('%j gives %s', (sort, names) => {
  expect(
    sortRows(rows, columns, sort)
      .map(row => row.name)
      .join(' '),
  ).toBe(names)
})

test('figures start with the highest, words with A, and a second press turns round', () => {
  const byName: Sort = { key: 'name', direction: 1 }
  expect(pressHeading(byName, columns[1]!)).toEqual({ key: 'fit', direction: -1 })
  expect(pressHeading({ key: 'fit', direction: -1 }, columns[1]!)).toEqual({ key: 'fit', direction: 1 })
  expect(pressHeading({ key: 'fit', direction: 1 }, columns[0]!)).toEqual(byName)
})
