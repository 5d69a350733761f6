// Runs before the first paint, so that a chosen mode never flashes the other one. The application takes over
// from here (lib/color-mode.ts); its own script comes too late for that.
try {
  const choice = localStorage.getItem('qv-theme')
  if (choice === 'light' || choice === 'dark') document.documentElement.dataset.theme = choice
} catch {}
