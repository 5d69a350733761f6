// @ts-nocheck: these two functions run in the page, as text, where this package has no types.
//
// The bridge script lives in an isolated context that no page script can enter, and functions can't cross from there.
// So the page gets stand-ins, and calls travel as synchronous events on the window that both contexts share.
// A page that listens in or sends such events itself gains nothing: it reaches just what is exposed to it.

/** The page's side. */
export function receiveExposedObjects(channel) {
  const callbacks = new Map()
  const promises = new Map()
  let lastCallback = 0
  let answer = null

  const standIn = shape => {
    if (shape?.kind === 'function') return (...args) => call(shape.id, args)
    if (shape?.kind === 'group')
      return Object.freeze(
        Object.fromEntries(Object.entries(shape.members).map(([name, member]) => [name, standIn(member)])),
      )
    return shape.value
  }

  function call(id, args) {
    const sent = args.map(arg => {
      if (typeof arg !== 'function') return { value: arg }
      callbacks.set(++lastCallback, arg)
      return { callback: lastCallback }
    })
    answer = { kind: 'error', message: 'This cannot be sent to the application.' }
    window.dispatchEvent(new CustomEvent(`${channel}:call`, { detail: { id, args: sent } }))
    const { kind, message, promise, shape } = answer
    if (kind === 'error') throw new Error(message)
    if (kind === 'promise') return new Promise((done, failed) => promises.set(promise, { done, failed }))
    return standIn(shape)
  }

  window.addEventListener(`${channel}:expose`, ({ detail }) => {
    Object.defineProperty(window, detail.name, { value: standIn(detail.shape), enumerable: true })
  })
  window.addEventListener(`${channel}:answer`, ({ detail }) => {
    answer = detail
  })
  window.addEventListener(`${channel}:settled`, ({ detail }) => {
    const waiting = promises.get(detail.promise)
    promises.delete(detail.promise)
    if (detail.message === undefined) waiting?.done(detail.value)
    else waiting?.failed(new Error(detail.message))
  })
  window.addEventListener(`${channel}:callback`, ({ detail }) =>
    callbacks.get(detail.callback)?.(...detail.args),
  )
}

/** The isolated side; gives `expose`. */
export function exposeObjects(channel) {
  const functions = new Map()
  let lastFunction = 0
  let lastPromise = 0
  const emit = (name, detail) => window.dispatchEvent(new CustomEvent(`${channel}:${name}`, { detail }))
  const messageOf = error => String(error?.message ?? error)

  const shapeOf = value => {
    if (typeof value === 'function') {
      functions.set(++lastFunction, value)
      return { kind: 'function', id: lastFunction }
    }
    const plain = value && typeof value === 'object' && !Array.isArray(value)
    if (
      !plain ||
      !Object.values(value).some(member => typeof member === 'function' || typeof member === 'object')
    )
      return { kind: 'value', value }
    return {
      kind: 'group',
      members: Object.fromEntries(Object.entries(value).map(([name, member]) => [name, shapeOf(member)])),
    }
  }

  const answerOf = result => {
    if (typeof result?.then !== 'function') return { kind: 'value', shape: shapeOf(result) }
    const promise = ++lastPromise
    result.then(
      value => emit('settled', { promise, value }),
      error => emit('settled', { promise, message: messageOf(error) }),
    )
    return { kind: 'promise', promise }
  }

  window.addEventListener(`${channel}:call`, ({ detail }) => {
    if (!detail) return
    try {
      const args = detail.args.map(arg =>
        arg.callback ? (...values) => emit('callback', { callback: arg.callback, args: values }) : arg.value,
      )
      emit('answer', answerOf(functions.get(detail.id)(...args)))
    } catch (error) {
      emit('answer', { kind: 'error', message: messageOf(error) })
    }
  })
  return (name, value) => emit('expose', { name, shape: shapeOf(value) })
}
