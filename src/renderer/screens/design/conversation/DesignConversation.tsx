import type { DesignScreen } from '../design-screen.ts'

/** The conversation with the designer about the open project. */
export const DesignConversation = (_: { screen: DesignScreen; hidden: boolean }) => null
