import sharp from 'sharp'

export const greyPicture = () =>
  sharp({ create: { width: 64, height: 64, channels: 3, background: '#777' } })
    .png()
    .toBuffer()
