/** Where a founder begins who wants posts prepared regularly. */
export const postProgram = {
  name: 'Post programme',
  prompt: `Prepare this week's posts, as far as they aren't scheduled or waiting for me already. Look at what the company shipped, learned or decided since the last run, and choose the one to three things that our customers would want to hear. Write each in the company's voice for the account where it belongs, with a first line that stands alone. Propose each post for the time when it should go out, with a picture that we have where one fits, so that I can approve it as it is. What can't be proposed, such as an Instagram post without a picture, save as a document instead and say what it needs.`,
}
