import * as fs from 'node:fs'

/** `dev` and `ino` are the file's identity; all five fields together are its version. */
export interface FileVersion {
  dev: number
  ino: number
  size: number
  mtimeMs: number
  ctimeMs: number
}

export interface FileMetadata extends FileVersion {
  isSymbolicLink(): boolean
  isDirectory(): boolean
  isFile(): boolean
}

/** The synchronous platform calls that the safe file layer stands on; each throws a platform error. */
export interface SafeFilesystemOperations {
  lstat(path: string): FileMetadata
  realpath(path: string): string
  mkdir(path: string): void
  open(path: string, flags: number, mode?: number): number
  fstat(descriptor: number): FileMetadata
  read(descriptor: number, buffer: Uint8Array, offset: number, length: number): number
  write(descriptor: number, bytes: Uint8Array, offset: number, length: number): number
  fsync(descriptor: number): void
  close(descriptor: number): void
  rename(from: string, to: string): void
  remove(path: string): void
}

export const nodeSafeFilesystemOperations: SafeFilesystemOperations = {
  lstat: path => fs.lstatSync(path),
  realpath: path => fs.realpathSync(path),
  mkdir: path => fs.mkdirSync(path, { mode: 0o700 }),
  open: (path, flags, mode) => fs.openSync(path, flags, mode),
  fstat: descriptor => fs.fstatSync(descriptor),
  read: (descriptor, buffer, offset, length) => fs.readSync(descriptor, buffer, offset, length, null),
  write: (descriptor, bytes, offset, length) => fs.writeSync(descriptor, bytes, offset, length, null),
  fsync: descriptor => fs.fsyncSync(descriptor),
  close: descriptor => fs.closeSync(descriptor),
  rename: (from, to) => fs.renameSync(from, to),
  remove: path => fs.rmSync(path, { force: true }),
}

export const versionOf = ({ dev, ino, size, mtimeMs, ctimeMs }: FileVersion): FileVersion => ({
  dev,
  ino,
  size,
  mtimeMs,
  ctimeMs,
})

/** Node.js 22.12 to 22.16 and 24.0 to 24.1 tell a file's disk on Windows only once the file is open, and else 0. */
export const sameIdentity = (a: FileVersion, b: FileVersion): boolean =>
  a.ino === b.ino && (a.dev === b.dev || a.dev === 0 || b.dev === 0)

export const sameVersion = (a: FileVersion, b: FileVersion): boolean =>
  sameIdentity(a, b) && a.size === b.size && a.mtimeMs === b.mtimeMs && a.ctimeMs === b.ctimeMs
