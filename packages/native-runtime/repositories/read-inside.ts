import { constants } from 'node:fs'
import { realpath } from 'node:fs/promises'
import path from 'node:path'
import { keepsSignIn } from '@quorvane/operating-contracts'
import { isBelow } from '../is-below.ts'
import { inFolder } from '../open-folder.ts'
import { isPrivate } from './private-files.ts'

const MAX_FILE_BYTES = 4 * 1024 * 1024

const closed = (relative: string) => new Error(`"${relative}" may hold secrets and stays closed.`)

/** The real place of a path below the root; a link may lead anywhere, so only where it ends counts. */
export async function placeInside(root: string, relative: string) {
  const top = await realpath(root)
  const asked = path.resolve(top, relative)
  if (relative.includes('\0') || !isBelow(top, asked)) throw new Error('Use a path inside the repository.')
  const place = await realpath(asked).catch(() => {
    throw new Error(`There is no "${relative}" in this repository.`)
  })
  if (!isBelow(top, place)) throw new Error(`"${relative}" leads out of the repository.`)
  const inside = path.relative(top, place).split(path.sep).join('/')
  if (isPrivate(inside) || isPrivate(relative)) throw closed(relative)
  return { top, place, inside }
}

export async function readTextInside(root: string, relative: string, maxBytes = MAX_FILE_BYTES) {
  const { top, inside } = await placeInside(root, relative)
  const folders = inside.split('/')
  const name = folders.pop() ?? ''
  // Goes down again from the top: a folder on the way may be a link by now.
  return inFolder(top, folders, async folder => {
    const file = await folder.open(name, constants.O_RDONLY)
    try {
      const info = await file.stat()
      if (!info.isFile()) throw new Error(`"${relative}" is not a file.`)
      if (info.size > maxBytes) throw new Error(`"${relative}" is larger than ${maxBytes / 1024 / 1024} MB.`)
      const bytes = await file.readFile()
      if (bytes.subarray(0, 8000).includes(0)) throw new Error(`"${relative}" is not a text file.`)
      const text = bytes.toString()
      if (keepsSignIn(inside, () => text)) throw closed(relative)
      return text
    } finally {
      await file.close()
    }
  })
}
