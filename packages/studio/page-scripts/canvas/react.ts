// Imported pages bring the component runtime as a global; this script runs after it.
export const React = (globalThis as unknown as { React: typeof import('react') }).React
export const h = React.createElement
