/** A ring with a vane as its tail: the Q that also says where the wind blows. */
export function ProductMark({ size = 20 }: { size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" fill="none" aria-hidden="true">
      <path
        d="M18.72 11.57A8.4 8.4 0 1 0 11.57 18.72"
        stroke="currentColor"
        strokeWidth="2.6"
        strokeLinecap="round"
      />
      <path d="M9.2 9.2 18.4 14.6 22 22 14.6 18.4Z" fill="var(--accent)" />
    </svg>
  )
}
