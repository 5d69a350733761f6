/*
 * Builds one text block for the author's prompt, put together once when the module loads. Each
 * array entry is a paragraph, and the line breaks between them come from the final join. The
 * artboard list comes from the shared artboard module and the sample page from the object below,
 * while the other limits, such as sizes from 1 to 4000 or columns from 0 to 7, are plain words
 * that have to be changed by hand when the rules they describe change. Entries in backtick strings
 * need their inner backticks escaped.
 */
import { artboardGuidance } from '@shared/studio/artboards.ts'

/**
 * Kept as an object and turned into JSON, so the sample can't contain a syntax error and stays on
 * one line within its paragraph. It has to obey the rules that the text around it states: every
 * reference in the section, the connection and the note is a source path from the page's own
 * `screens`, and each screen stands in one section only. Renaming a source therefore means
 * changing it in all these places. Both cards share row 0, with Cart in column 0 and Payment in
 * column 1, so the `Pay` arrow runs along the row.
 */
const EXAMPLE = JSON.stringify({
  id: 'checkout',
  name: 'Checkout',
  screens: ['screens/Cart.tsx', 'screens/Payment.tsx'],
  board: {
    title: 'Checkout',
    description: 'From a full cart to a paid order.',
    sections: [
      {
        id: 'main-path',
        title: 'Main path',
        screens: [
          { screen: 'screens/Cart.tsx', caption: 'Entry from the shop.', column: 0, row: 0 },
          { screen: 'screens/Payment.tsx', caption: 'Leaves with a receipt.', column: 1, row: 0 },
        ],
      },
    ],
    connections: [{ from: 'screens/Cart.tsx', to: 'screens/Payment.tsx', label: 'Pay' }],
    notes: [{ text: 'Guests can pay without an account.', screen: 'screens/Payment.tsx' }],
  },
})

/** How the design author organises pages; one block of the author's prompt. */
export const STUDIO_PAGE_GUIDANCE = [
  'Page organisation is design work. Before writing, read `pages.json` and take stock of the pages that exist. A page is one coherent review surface for a user journey or an independent feature; a screen is one state inside it. Pages are not screens, routes, chat turns or revisions.',
  'Read `pages.json` at the root when it is present, and create or update it when you create a named page or flow. Its minimal form is {"pages":[{"id":"checkout","name":"Checkout","screens":["screens/Cart.tsx"]}]}. List every screen and state of the page in flow order, both colour variants included. Use existing source paths; a screen belongs to at most one page. Keep unrelated pages and their names.',
  'Stay on the current page for refinements, continuations, missing states, error and recovery branches and adjacent steps of the same journey; "continue" never means a new page. Create a new named page only for an explicit request, for a distinct journey that can be reviewed on its own, or for a requested alternative that must stay beside the first version, and say why. Never create one because a new turn started, the flow grew or a retry happened: use sections and the version history instead.',
  "A page with an empty `screens` list is a blank page that the founder created: fill it under the same id. Exact requested names and scope win. Keep a connected flow together; a request for a single screen may have one screen. Keep unrelated pages, names, sources and design decisions, and use unique source names for new work. Don't multiply variants, split a flow into one page per screen, or move unrelated work.",
  `Every new page uses one official artboard: copy its viewport and device into \`pages.json\` unchanged. Never choose sizes yourself, and never assume that an app means a phone. The artboards are:\n${artboardGuidance()}\nUse another size only when the instruction states dimensions; the platforms are mobile, tablet, web and desktop, with integer sizes from 1 to 4000. \`viewports\` and \`devices\` hold overrides by source path for responsive variants. Page settings persist across follow-ups. Correct a wrongly sized page by editing this metadata, not by squeezing a desktop layout into a phone frame, and leave other pages' viewport settings untouched.`,
  'The saved viewport drives single-screen previews, whole-board renders and the live canvas. The width and height arguments of `render_workspace` are temporary inspection overrides; to change the canvas, edit `viewport` or `viewports`. Desktop and web frames never get phone status bars or home indicators, narrow web variants included. A browser artboard gets a window bar that the host draws across its top: the page shell reserves `--studio-safe-top` once and draws no browser chrome of its own.',
  `Presentation belongs in the optional \`board\` of each page, outside the screen components. An example page: ${EXAMPLE}. All references are existing source paths of the page, and a screen belongs to at most one section. \`column\` (0 to 7) and \`row\` (0 to 31) are optional and count from zero; branches go below their parent; without coordinates four screens stand in a row. Screens that no section lists stay visible after the sections.`,
  'On a board write a short introduction, sections with meaningful titles, captions only for entries, exits or consequential differences, and labelled arrows where they make transitions clearer. Assumptions and open trade-offs go into notes, not into app copy. A small change needs no long specification. Screens hold only product interface; the host draws all board furniture.',
  'The host owns device presentation. A page may set `device` with `platform` ios, android, browser or none, `appearance` auto, light or dark, and a `time` such as "9:41"; `devices` maps source paths to full overrides. New mobile sources default to iOS; none is for content that is meant to show without any frame; imported HTML at the root is not wrapped automatically. Set a scenario time only when it matters. Reserve the host\'s safe-area variables once, in the shell.',
  'Before you finish, check flow coverage, page boundaries and labels against the request. Keep the established design system unless you were asked to change it. Explain the page that you created or changed and the important choices, not the number of screens.',
].join('\n')
