// @ts-nocheck: this function runs in the window's isolated context, as text, where this package has no types.

/** The line to the main process, and the runtime that the bridge script is written against. */
export function startBridgeRuntime(
  { send, receive, platform, args, schemes, undefinedMark, maxText, maxPiece },
  expose,
) {
  const toMain = globalThis[send]
  const waiting = new Map()
  const pushed = new Map()
  let lastCall = 0

  const tell = message => {
    const text = JSON.stringify(message, (_, value) => (value === undefined ? undefinedMark : value))
    if (text.length > maxText) throw new Error('This is too large to send to the application.')
    if (text.length <= maxPiece) return toMain(text)
    // In one go, so that no other message comes between: "+" says that more follows, "." that this is the end.
    for (let from = 0; from < text.length; ) {
      let end = from + maxPiece
      // A character of two halves would be lost in a cut.
      if (end < text.length && (text.charCodeAt(end) & 0xfc00) === 0xdc00) end--
      toMain((end < text.length ? '+' : '.') + text.slice(from, end))
      from = end
    }
  }
  const on = {
    parcel: message => void fetchParcel(message),
    push: ({ channel, payload }) => {
      for (const listener of [...(pushed.get(channel) ?? [])]) listener(payload)
    },
    answer: ({ id, value, message }) => {
      const call = waiting.get(id)
      waiting.delete(id)
      if (message === undefined) call?.done(value)
      else call?.failed(new Error(message))
    },
  }
  /** What came after a large message that is still being fetched: all are heard in the order they were sent. */
  let later = null
  const fetchParcel = async ({ path, id }) => {
    later = []
    const parcel = await fetch(location.origin + path)
      .then(response => (response.ok ? response.text() : undefined))
      .catch(() => undefined)
    const texts = [
      parcel ?? JSON.stringify({ kind: 'answer', id, message: 'The answer was lost.' }),
      ...later,
    ]
    later = null
    for (const text of texts) {
      try {
        globalThis[receive](text)
      } catch (error) {
        reportError(error)
      }
    }
  }
  globalThis[receive] = text => (later ? later.push(text) : hear(text))
  const hear = text => {
    const marked = text.includes(JSON.stringify(undefinedMark))
    const message = JSON.parse(
      text,
      marked ? (_, value) => (value === undefinedMark ? undefined : value) : undefined,
    )
    on[message.kind](message)
  }

  globalThis.quorvaneBridgeRuntime = {
    platform,
    arguments: args,
    pageAddress: url =>
      url.replace(new RegExp(`^(${schemes.join('|')})://([^/?#]+)`), 'https://$2.$1.localhost'),
    invoke: (channel, ...values) =>
      new Promise((done, failed) => {
        const id = ++lastCall
        tell({ kind: 'invoke', id, channel, args: values })
        waiting.set(id, { done, failed })
      }),
    send: (channel, ...values) => tell({ kind: 'send', channel, args: values }),
    onPush(channel, listener) {
      // The same function may listen twice; each removal takes away its own.
      const own = payload => listener(payload)
      const listeners = pushed.get(channel) ?? new Set()
      pushed.set(channel, listeners.add(own))
      return () => void listeners.delete(own)
    },
    expose,
  }
  return { on, tell }
}
