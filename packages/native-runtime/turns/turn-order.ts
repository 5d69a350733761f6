/** Takes the turns of a conversation one after the other. Stop ends one at the server at once, so the next can be here
 * while the stopped agent's commands still write in the same folder; they are all gone once its turn settles. */
export function turnOrder() {
  const latest = new Map<string, Promise<unknown>>()
  return async function afterFormer<Outcome>(
    conversation: string,
    take: () => Promise<Outcome>,
  ): Promise<Outcome> {
    const turn = Promise.resolve(latest.get(conversation)).then(take)
    const settled = turn.catch(() => {})
    latest.set(conversation, settled)
    await settled
    if (latest.get(conversation) === settled) latest.delete(conversation)
    return turn
  }
}
export type AfterFormer = ReturnType<typeof turnOrder>
