// The canvas shows screens in frames without an origin, where touching the browser's storage is an error. A screen
// that remembers something there still has to draw, so it gets a storage that lasts as long as its document.
type Values = Record<string, string>

const methods = {
  getItem(this: Values, key: string) {
    return Object.hasOwn(this, key) ? this[key] : null
  },
  setItem(this: Values, key: string, value: string) {
    this[key] = value
  },
  removeItem(this: Values, key: string) {
    delete this[key]
  },
  clear(this: Values) {
    for (const key of Object.keys(this)) delete this[key]
  },
  key(this: Values, place: number) {
    return Object.keys(this)[place] ?? null
  },
  get length() {
    return Object.keys(this).length
  },
}

const memoryStorage = () =>
  new Proxy(Object.create(methods), {
    set: (values, key, value) =>
      Reflect.defineProperty(values, key, {
        value: String(value),
        configurable: true,
        enumerable: true,
        writable: true,
      }),
  })

if (origin === 'null') {
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: memoryStorage(), configurable: true })
  Object.defineProperty(document, 'cookie', { value: '', writable: true, configurable: true })
}
