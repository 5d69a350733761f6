// Clips for the sample without an encoder or files of their own: a lossy WebP picture is one whole frame of a VP8
// video, so a row of them in a WebM container is a film.

const size = (length: number) => {
  // Always eight bytes long, which any reader accepts.
  const bytes = Buffer.alloc(8)
  bytes.writeBigUInt64BE(BigInt(length) | (1n << 56n))
  return bytes
}
const element = (id: number, ...content: Buffer[]) => {
  const body = Buffer.concat(content)
  return Buffer.concat([Buffer.from(id.toString(16), 'hex'), size(body.length), body])
}
const number = (id: number, value: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return element(id, bytes)
}
const text = (id: number, value: string) => element(id, Buffer.from(value))
const float = (id: number, value: number) => {
  const bytes = Buffer.alloc(8)
  bytes.writeDoubleBE(value)
  return element(id, bytes)
}

/** The frame inside a WebP file, which follows its container's first heads. */
const frameOf = (webp: Buffer) => {
  if (webp.toString('latin1', 12, 16) !== 'VP8 ') throw new Error('Only plain lossy pictures make a film.')
  return webp.subarray(20, 20 + webp.readUInt32LE(16))
}

const block = (frame: Buffer, milliseconds: number) => {
  const head = Buffer.from([0x81, 0, 0, 0x80])
  head.writeInt16BE(milliseconds, 1)
  return element(0xa3, head, frame)
}

/** Up to half a minute. */
export function webmOf(
  pictures: Buffer[],
  { width, height, rate }: { width: number; height: number; rate: number },
) {
  const header = element(
    0x1a45dfa3,
    number(0x4286, 1),
    number(0x42f7, 1),
    number(0x42f2, 4),
    number(0x42f3, 8),
    text(0x4282, 'webm'),
    number(0x4287, 2),
    number(0x4285, 2),
  )
  const info = element(
    0x1549a966,
    number(0x2ad7b1, 1_000_000),
    float(0x4489, (pictures.length / rate) * 1000),
    text(0x4d80, 'Quorvane'),
    text(0x5741, 'Quorvane'),
  )
  const track = element(
    0xae,
    number(0xd7, 1),
    number(0x73c5, 1),
    number(0x83, 1),
    text(0x86, 'V_VP8'),
    number(0x23e383, Math.round(1e9 / rate)),
    element(0xe0, number(0xb0, width), number(0xba, height)),
  )
  const cluster = element(
    0x1f43b675,
    number(0xe7, 0),
    ...pictures.map((picture, index) => block(frameOf(picture), Math.round((index / rate) * 1000))),
  )
  return Buffer.concat([header, element(0x18538067, info, element(0x1654ae6b, track), cluster)])
}
