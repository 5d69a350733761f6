import type { DesignScreen } from '../design-screen.ts'

/** The workspace's theme and design notes. */
export const DesignTheme = (_: { screen: DesignScreen }) => null
