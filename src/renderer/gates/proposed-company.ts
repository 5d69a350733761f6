import { useRef, useState } from 'react'
import { useWebsiteLookup } from '../data/workspaces.data.ts'
import { failureMessage } from '../lib/errors.ts'

/** The company's name and logo as its website has them. A name that the founder typed stays. */
export function useProposedCompany() {
  const lookUp = useWebsiteLookup()
  const [name, setName] = useState('')
  const [website, writeWebsite] = useState('')
  const [found, setFound] = useState<{ website: string; logo: string | null } | null>(null)
  const [reading, setReading] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const asked = useRef('')
  const address = website.trim()
  return {
    name,
    setName,
    website: address,
    typed: website,
    setWebsite(text: string) {
      writeWebsite(text)
      setError(null)
    },
    reading,
    error,
    logo: found?.website === address ? found.logo : null,
    async read() {
      if (!address || asked.current === address) return
      asked.current = address
      const isLatest = () => asked.current === address
      setReading(true)
      setError(null)
      try {
        const company = await lookUp(address)
        if (!isLatest()) return
        setFound({ website: address, logo: company.logo })
        setName(typed => (typed.trim() ? typed : company.name))
      } catch (cause) {
        if (!isLatest()) return
        asked.current = ''
        setError(failureMessage(cause, 'This website could not be read.'))
      } finally {
        if (isLatest() || !asked.current) setReading(false)
      }
    },
  }
}
