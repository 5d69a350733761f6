// The one stylesheet shape every company's theme has: names are fixed here, values vary. "unset" marks a value that
// no company has given yet. Names stand in the canonical order.
export const THEME_TEMPLATE_CSS = `:root {
  --border-width-hairline: unset;
  --border-width-none: unset;
  --border-width-strong: unset;
  --duration-fast: unset;
  --duration-normal: unset;
  --duration-slow: unset;
  --font-family-mono: unset;
  --font-family-sans: unset;
  --font-leading-loose: unset;
  --font-leading-normal: unset;
  --font-leading-tight: unset;
  --font-size-2xl: unset;
  --font-size-3xl: unset;
  --font-size-lg: unset;
  --font-size-md: unset;
  --font-size-micro: unset;
  --font-size-nano: unset;
  --font-size-sm: unset;
  --font-size-xl: unset;
  --font-size-xs: unset;
  --font-tracking-normal: unset;
  --font-tracking-tight: unset;
  --font-tracking-wide: unset;
  --font-tracking-wider: unset;
  --font-weight-bold: unset;
  --font-weight-medium: unset;
  --font-weight-regular: unset;
  --font-weight-semibold: unset;
  --palette-accent-300: unset;
  --palette-accent-400: unset;
  --palette-accent-500: unset;
  --palette-accent-600: unset;
  --palette-accent-700: unset;
  --palette-danger-400: unset;
  --palette-danger-600: unset;
  --palette-neutral-0: unset;
  --palette-neutral-100: unset;
  --palette-neutral-200: unset;
  --palette-neutral-25: unset;
  --palette-neutral-300: unset;
  --palette-neutral-400: unset;
  --palette-neutral-50: unset;
  --palette-neutral-500: unset;
  --palette-neutral-600: unset;
  --palette-neutral-700: unset;
  --palette-neutral-800: unset;
  --palette-neutral-850: unset;
  --palette-neutral-900: unset;
  --palette-success-400: unset;
  --palette-success-600: unset;
  --palette-warning-400: unset;
  --palette-warning-600: unset;
  --radius-full: unset;
  --radius-lg: unset;
  --radius-md: unset;
  --radius-none: unset;
  --radius-sm: unset;
  --color-accent: var(--palette-accent-600);
  --color-accent-soft: unset;
  --color-bg: var(--palette-neutral-0);
  --color-border: var(--palette-neutral-100);
  --color-border-strong: var(--palette-neutral-200);
  --color-danger: var(--palette-danger-600);
  --color-danger-soft: unset;
  --color-raised: var(--palette-neutral-0);
  --color-success: var(--palette-success-600);
  --color-success-soft: unset;
  --color-surface: var(--palette-neutral-25);
  --color-text: var(--palette-neutral-850);
  --color-text-muted: var(--palette-neutral-600);
  --color-text-subtle: var(--palette-neutral-500);
  --color-warning: var(--palette-warning-600);
  --color-warning-soft: unset;
  --shadow-lg: unset;
  --shadow-md: unset;
  --shadow-none: unset;
  --shadow-sm: unset;
  --space-0: unset;
  --space-1: unset;
  --space-2: unset;
  --space-3: unset;
  --space-4: unset;
  --space-5: unset;
  --space-6: unset;
  --space-7: unset;
  --space-8: unset;
  --space-9: unset;
}

[data-theme="dark"] {
  --color-accent: var(--palette-accent-400);
  --color-accent-soft: unset;
  --color-bg: var(--palette-neutral-900);
  --color-border: var(--palette-neutral-800);
  --color-border-strong: var(--palette-neutral-700);
  --color-danger: var(--palette-danger-400);
  --color-danger-soft: unset;
  --color-raised: var(--palette-neutral-800);
  --color-success: var(--palette-success-400);
  --color-success-soft: unset;
  --color-surface: var(--palette-neutral-850);
  --color-text: var(--palette-neutral-25);
  --color-text-muted: var(--palette-neutral-300);
  --color-text-subtle: var(--palette-neutral-400);
  --color-warning: var(--palette-warning-400);
  --color-warning-soft: unset;
}

.text-body {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-md);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-caption {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-xs);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-data {
  font-family: var(--font-family-mono);
  font-size: var(--font-size-sm);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-heading {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-xl);
  font-weight: var(--font-weight-semibold);
  line-height: var(--font-leading-tight);
  letter-spacing: unset;
}
.text-label {
  font-family: var(--font-family-mono);
  font-size: var(--font-size-nano);
  font-weight: var(--font-weight-medium);
  line-height: var(--font-leading-normal);
  letter-spacing: var(--font-tracking-wider);
}
.text-meta {
  font-family: var(--font-family-mono);
  font-size: var(--font-size-micro);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: var(--font-tracking-wide);
}
.text-mono {
  font-family: var(--font-family-mono);
  font-size: var(--font-size-xs);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-rowsub {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-xs);
  font-weight: var(--font-weight-regular);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-rowtitle {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-sm);
  font-weight: var(--font-weight-medium);
  line-height: var(--font-leading-normal);
  letter-spacing: unset;
}
.text-title {
  font-family: var(--font-family-sans);
  font-size: var(--font-size-3xl);
  font-weight: var(--font-weight-bold);
  line-height: var(--font-leading-tight);
  letter-spacing: unset;
}
`
