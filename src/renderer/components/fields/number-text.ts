import { type ChangeEvent, type FormEvent, useEffect, useRef, useState } from 'react'
import type { Read } from './typed-amount.ts'

interface Typed {
  text: string
  /** What the owner was given for it. */
  number: number | null
  /** What stood there before it. */
  before: number | null
}

/** What was typed on from a refused key, and how much stands behind the caret. */
interface Refused {
  text: string
  behind: number
  /** More was meant than stands in the field; not so after a slip. */
  isCutShort: boolean
}

interface NumberText {
  value: number | null
  /** How the value is written while nobody types. */
  written: string
  read(text: string): Read
  onChange(value: number | null): void
}

/** A slip such as "-" or "€" changes nothing; letters, digits and their signs belong to a number that was meant. */
const isSlip = (typed: string) => /^[^\p{L}\d.,'’\s]$/u.test(typed)

/**
 * The text of a number while it is typed. A key that makes no number of it is refused, and so is what follows: "1e3" is
 * not 13, and "1.234,5" not 1.2345. Where the whole becomes a number after all, as "1.234,56" does, that is taken. Until
 * then the number from before counts, which no draft can take for the one that was meant.
 */
export function useNumberText({ value, written, read, onChange }: NumberText) {
  // As typed: "12." must not jump to "12.00".
  const [typed, setTyped] = useState<Typed | null>(null)
  const [refused, setRefused] = useState<Refused | null>(null)
  // Once another number is on record, that one counts. Some owners keep an emptied field as 0.
  const isOwn = typed !== null && (typed.number ?? 0) === (value ?? 0)
  const shown = isOwn ? typed.text : written
  const before = isOwn ? typed.before : value

  const input = useRef<HTMLInputElement>(null)
  const isCutShort = refused?.isCutShort ?? false
  // No form may be sent with it.
  useEffect(
    () => input.current?.setCustomValidity(isCutShort ? 'Write this number again.' : ''),
    [isCutShort],
  )

  function give(text: string, number: number | null) {
    setTyped({ text, number, before })
    if (number !== value) onChange(number)
  }

  function change({ target }: ChangeEvent<HTMLInputElement>) {
    const given = target.value
    const behind = given.length - (target.selectionEnd ?? given.length)
    const start = shown.slice(0, shown.length - behind)
    const isInsertion = given.startsWith(start) && given.endsWith(shown.slice(start.length))
    const inserted = isInsertion ? given.slice(start.length, given.length - behind) : given
    const goesOn = isInsertion && inserted !== '' && refused?.behind === behind
    const text = goesOn
      ? refused.text.slice(0, refused.text.length - behind) +
        inserted +
        refused.text.slice(refused.text.length - behind)
      : given
    const number = read(text)
    if (number === 'refused') {
      const was = goesOn ? refused : { text: shown, behind, isCutShort: false }
      const next = isSlip(inserted) ? was : { text, behind, isCutShort: true }
      setRefused(next)
      if (next.isCutShort) give(shown, before)
      target.value = shown
      target.setSelectionRange(shown.length - behind, shown.length - behind)
      return
    }
    // After a slip the number may be another than was meant, so that stays said until something is taken back.
    setRefused(goesOn && !refused.isCutShort ? { ...refused, text } : null)
    give(text, number)
  }
  return {
    input,
    /** The field says itself how to write it, in place of the browser's balloon. */
    onInvalid(event: FormEvent<HTMLInputElement>) {
      event.preventDefault()
      input.current?.focus()
    },
    shown,
    isRefused: refused !== null,
    change,
    /** The number changes in another way than by typing. */
    restart() {
      setTyped(null)
      setRefused(null)
    },
    leave() {
      if (!isCutShort) setTyped(null)
      // What was refused stays said; what is typed later is no part of it.
      setRefused(refused && { ...refused, behind: -1 })
    },
  }
}
