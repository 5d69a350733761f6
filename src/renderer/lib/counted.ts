/** "1 task", "2 tasks". */
export const counted = (count: number, thing: string) => `${count} ${thing}${count === 1 ? '' : 's'}`

/** "12,500". */
export const grouped = new Intl.NumberFormat('en-US').format
