/** Without what a file system can't take. */
export const safeFileName = (name: string) => name.replace(/[\\/:*?"<>|]/g, '-')

export function downloadVideoFile(blob: Blob, name: string) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = safeFileName(name)
  document.body.append(link)
  link.click()
  link.remove()
  // The browser may still be reading it.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
