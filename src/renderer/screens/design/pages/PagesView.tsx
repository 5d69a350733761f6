import { Empty } from '../../../components/ReadState.tsx'
import type { DesignScreen } from '../design-screen.ts'
import type { Documents } from '../documents.ts'

/** One page at a time. */
export const PagesView = ({ screen }: { screen: DesignScreen; documents: Documents }) =>
  screen.pages.length === 0 ? <Empty>Describe the first page or a complete flow.</Empty> : null
