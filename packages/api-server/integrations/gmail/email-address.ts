const GMAIL = new Set(['gmail.com', 'googlemail.com'])

export const domainOf = (address: string) => address.slice(address.lastIndexOf('@') + 1).toLowerCase()

/** Where anybody can have an address. */
export const isEverybodys = (address: string) => GMAIL.has(domainOf(address))

/** The same for all ways to write an address: Gmail overlooks dots and whatever follows a "+". */
export function oneAddress(address: string): string {
  const written = address.trim().toLowerCase()
  if (!isEverybodys(written)) return written
  const [name = ''] = written.slice(0, written.lastIndexOf('@')).split('+')
  return `${name.replaceAll('.', '')}@gmail.com`
}

export const isSameAddress = (one: string, other: string) => oneAddress(one) === oneAddress(other)
