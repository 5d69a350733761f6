// Packages whose code is inside our own files come without their folders, so their licences travel apart.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { root } from './prepare.mjs'

const IN_PACKAGE = /^(?:.*[/\\])?node_modules[/\\](?:@[^/\\]+[/\\])?[^/\\]+/

/** The folder of the package that a source file belongs to; none for our own. */
const packageOf = file => IN_PACKAGE.exec(file)?.[0]

function licenceOf(folder) {
  const { name, version, license } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'))
  const texts = readdirSync(folder)
    .filter(file => /^(licen[cs]e|copying|notice)/i.test(file))
    .map(file => readFileSync(path.join(folder, file), 'utf8').trim())
  return [`${name} ${version} (${license})`, ...texts].join('\n\n')
}

/** One text for all packages of which these source files are. */
export function licencesOf(files) {
  const folders = new Set(files.map(packageOf).filter(Boolean))
  const licences = new Set([...folders].map(folder => licenceOf(path.resolve(root, folder))))
  return `${[...licences].sort().join(`\n\n${'-'.repeat(80)}\n\n`)}\n`
}
