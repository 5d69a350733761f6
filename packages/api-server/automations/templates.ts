/** Where a founder begins who wants posts prepared regularly. */
export const postProgram = {
  name: 'Post programme',
  prompt: `Prepare this week's posts. Look at what the company shipped, learned or decided since the last run, and choose the one to three things that our customers would want to hear. Write each in the company's voice for the channel where it belongs, with a first line that stands alone, and say which picture it needs. Save the drafts as one document for me to approve; publish nothing.`,
}
