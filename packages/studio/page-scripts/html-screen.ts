// The support layer of a screen written as a plain page, which knows its frame's size from two properties.
import { keepOnPage } from './keep-on-page.ts'

keepOnPage(true)

const tellSize = () => {
  const { style } = document.documentElement
  style.setProperty('--tessaloom-preview-width', `${innerWidth}px`)
  style.setProperty('--tessaloom-preview-height', `${innerHeight}px`)
}
tellSize()
addEventListener('resize', tellSize)
