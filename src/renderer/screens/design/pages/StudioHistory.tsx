import type { DesignScreen } from '../design-screen.ts'

/** The saved versions of the selected page. */
export const StudioHistory = (_: { screen: DesignScreen }) => null
