import { expect, test } from 'vitest'
import { workingTree } from '../testing/working-tree.ts'
import { importedDesignBrief } from './brief.ts'
import { codeImportThemeFiles, importedThemeSourceFiles } from './theme-files.ts'

test('the brief lists what the project has', () => {
  const workspaceRoot = workingTree({
    'b.html': '',
    'a.htm': '',
    'styles.css': '',
    '_imported/fonts.css': '',
    'CLAUDE.md': '# Rules\n## Tone\n##not a heading\n',
  })
  const brief = importedDesignBrief({
    workspaceRoot,
    setName: 'Shop "one"',
    colors: { 'Brand blue': '#1234AF', 'Brand-blue': '#fff', bad: 'red', '!': '#000' },
  })
  expect(brief.split('\n').slice(0, 8)).toEqual([
    '---',
    'name: "Shop \\"one\\""',
    expect.stringMatching(/^description: ".*Claude Design.*"$/),
    'colors:',
    '  Brand-blue: "#1234AF"',
    '  Brand-blue-2: "#fff"',
    '  color: "#000"',
    '---',
  ])
  expect(brief).toMatch(/a\.htm, b\.html\n- `styles\.css`.*\n- `_imported\/fonts\.css`/)
  expect(brief).not.toContain('_imported/src')
  expect(brief.match(/^- /gm)).toHaveLength(3 + 9)
  expect(brief).toMatch(/\n\n## Do's and Don'ts\n\n# Rules\n### Tone\n##not a heading\n$/)
  expect(importedDesignBrief({ workspaceRoot: workingTree({}), setName: 'A' })).not.toMatch(/colors:|Don'ts/)
})

const names = (files: { rel: string }[]) => files.map(file => file.rel)

test('a theme is read from the stylesheets first, and from sixty files at most', () => {
  const scripts = Array.from({ length: 70 }, (_, n) => [`_imported/src/${n}.jsx`, 'x'])
  const root = workingTree({
    'a.css': 'a',
    'b.css': 'b',
    'large.css': 'x'.repeat(512 * 1024 + 1),
    '_imported/fonts.css': 'fonts',
    ...Object.fromEntries(scripts),
  })
  const files = importedThemeSourceFiles(root)
  expect(names(files).slice(0, 3)).toEqual(['a.css', 'b.css', '_imported/fonts.css'])
  expect(files).toHaveLength(60)
  expect(files[0]).toEqual({ rel: 'a.css', content: 'a' })
  expect(importedThemeSourceFiles(workingTree({ '_imported/fonts.css': '' }))).toEqual([])
})

test('a project from code gives the files of its own kit', () => {
  const root = workingTree({
    'globals.css': '',
    'lib/deep/kit.css': '',
    'lib/theme.ts': '',
    'lib/deep/other.ts': '',
    'lib/kit/ui/Button.tsx': '',
    'screens/Home.tsx': '',
  })
  expect(names(codeImportThemeFiles(root))).toEqual([
    'globals.css',
    'lib/deep/kit.css',
    'lib/theme.ts',
    'lib/kit/ui/Button.tsx',
  ])
})
