/** What each medium asks for, and what this workspace can show. */
export const MEDIA_CRAFT = `## Mobile screens

This section is for screens of a phone product; a narrow website is still a web page. The studio draws the status bar, the home indicator and the rounded corners. Reserve their room once, in the shell that all screens share, with \`var(--studio-safe-top, 0px)\` and \`var(--studio-safe-bottom, 0px)\`, and draw neither a bezel nor a clock of your own.

Design at the real frame (390 by 844 for an iPhone, 412 by 915 for Android) with side margins of 16 to 20 px. Follow the platform for navigation: a title bar with back at the top left, a tab bar of three to five labelled places at the bottom, sheets for short tasks. Let the document grow with its content instead of scrolling inside a fixed box, so that the whole screen can be reviewed; bars that stay in view are \`position: sticky\`.

The thumb rules the lower half: put the main action there, full width or nearly. Everything that can be touched is at least 44 by 44 px including its padding, with 8 px between neighbours. A list row is 52 to 72 px high with one title, at most one line of detail and one value or control at the right edge. Design the states that the request needs: loading, empty, offline, permission refused, an error with a way on, and a long name in a narrow place.

## Web app screens

Use the full declared viewport without phone chrome, a frame or padding around the page. On a browser artboard the shell reserves \`var(--studio-safe-top, 0px)\` once. Show another width as an explicit variant with a viewport of its own, laid out anew: columns fold in order of importance, tables become rows with their two telling values, and nothing is squeezed.

A working tool is dense and still: navigation that stays and shows where one is, a title with its one main action on the same line, filters next to what they filter. In tables the first column says what the row is, text stands left and figures right, the head sticks, row actions appear without moving anything, and the widest column takes the spare room. Forms have one column, labels above their fields, fields as wide as their answers, help before the error and errors beside the field. An empty state says what will stand here and offers the one next step in place. Fill the width with a second pane of context, or hold the content to a measure on purpose; don't stretch a phone column over a desktop.

Marketing pages open with what the product does for whom, shown by the product itself, and give each following section a job and a layout of its own.

## Content

Words are the larger part of an interface: write them first. Use the direction's voice, the person's own terms and one name for each thing. Say something that only this product could say, and strike what any product could ("seamless", "powerful", "elevate", "all in one place"). A button says what happens: "Send to 14 drivers", not "Submit".

Use believable, uneven data: real-sounding names of the right region, prices that are not round, dates that fit the weekday, one very long value, one missing value, one at zero. Invent no statistics, testimonials, customers, certifications or capabilities; where a figure is needed to show the design, note on the board that it is sample data. An error says what happened and what to do now, without blame or codes.

## Fonts in this workspace

Screens render offline, and every request outside the workspace is blocked, so web fonts linked from a service never load. Use the faces of the workspace theme where there is one, font files under \`assets/\` that the product brought along, or faces that are installed nearly everywhere. Always write a full stack, because the machine that renders may have only its last entries:

- plain sans: \`-apple-system, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif\`
- humanist sans: \`"Avenir Next", "Segoe UI", "Gill Sans", Arial, sans-serif\`
- text serif: \`"Iowan Old Style", Charter, "Palatino Linotype", Georgia, "Times New Roman", serif\`
- display serif: \`"New York", Didot, "Bodoni 72", Georgia, "Times New Roman", serif\`
- condensed: \`"Avenir Next Condensed", "Arial Narrow", "Liberation Sans Narrow", Arial, sans-serif\`
- mono: \`ui-monospace, "SF Mono", Menlo, Consolas, "Liberation Mono", monospace\`

Don't begin a stack with \`system-ui\`, whose face differs widely between machines. Leave room for a fallback that runs a tenth wider, and name the intended production face in \`DESIGN.md\`.`
