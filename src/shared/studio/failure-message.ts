/** What the conversation says of a turn that ended at a stage; what follows a colon there is detail. */
export function studioFailureMessage(stage: string, isDraftKept: boolean): string {
  switch (stage.split(':', 1)[0]) {
    case 'checkpoint':
      return 'I couldn’t save the updated design. Your work is saved as a draft. Retry to continue.'
    case 'cancelled':
      return 'The update was stopped. Retry to continue.'
    default:
      return isDraftKept
        ? 'I couldn’t finish updating the design. Your work is saved as a draft. Retry to continue.'
        : 'I couldn’t finish this request. Retry to try again.'
  }
}
