/*
 * Drives the Company screen as a user would, from the list through the editor to the address,
 * against stubbed answers of the server. Stubs given as functions read local variables at each
 * call, so a test swaps `stored` or flips a flag in the middle to play a change made elsewhere, a
 * lost connection or a slow save. The order of those swaps matters: what the editor was opened on
 * must be older than what the save meets. The calls that were made and the address are checked
 * beside the visible text.
 */
import type { LibraryDocumentWithContent } from '@quorvane/api-server'
import { screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Company } from './Company.tsx'

/**
 * A saved, editable document in Books at revision r1; a test names only the fields in which its
 * own differs.
 */
const about = (own: Partial<LibraryDocumentWithContent> = {}): LibraryDocumentWithContent => ({
  id: 'doc-1',
  title: 'About us',
  section: 'books',
  revision: 'r1',
  editable: true,
  updatedAt: '2026-03-02T12:00:00.000Z',
  editedBy: 'agent',
  type: 'company_profile',
  content: 'We sell tea.',
  ...own,
})

// The text is typed on r1 while r2 is stored, so the first save is refused. Keep mine then saves
// by itself, without another press of Save changes, and names r2.
test('a stale save loses no word: compare, then keep it against the newer version', async () => {
  let stored = about()
  const { called, user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: () => [stored],
      getCompanyLibraryDocument: () => stored,
      saveCompanyLibraryDocument: input => {
        // Answers a save only if it names the stored revision: r1 against r2 is refused, r2
        // against r2 goes through and becomes r3.
        if (input.expectedRevision !== stored.revision)
          throw refusal('CONFLICT', 'This changed since you opened it.')
        stored = { ...stored, content: input.content, revision: 'r3' }
        return stored
      },
    },
    { route: '/company?document=doc-1' },
  )
  await user.click(await screen.findByRole('button', { name: 'Edit' }))
  await user.type(screen.getByLabelText('Document content'), ' And cups.')
  // Swapped only after the typing, so that the draft still rests on r1 when it is saved.
  stored = about({ revision: 'r2', content: 'We sell coffee.' })
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await user.click(await screen.findByRole('button', { name: 'Compare' }))
  // The minus line is the newer stored text, the plus line the user's own.
  await waitFor(() => expect(screen.getByText(/− We sell coffee\./)).toBeVisible())
  expect(screen.getByText(/\+ We sell tea\. And cups\./)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Keep mine' }))
  await screen.findByRole('button', { name: 'Edit' })
  expect(screen.getByText('Saved')).toBeVisible()
  // The last call is the one to look at, since the refused one, which named r1, stands before it.
  expect(called('saveCompanyLibraryDocument').at(-1)?.input).toMatchObject({
    id: 'doc-1',
    expectedRevision: 'r2',
    content: 'We sell tea. And cups.',
  })
})

test('a save whose reads fail afterwards is still a save', async () => {
  let fails = false
  const read = () => {
    if (fails) throw refusal('INTERNAL_SERVER_ERROR', 'Out of reach.')
    return about()
  }
  const { user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: () => [read()],
      getCompanyLibraryDocument: read,
      listOperatingDocuments: { documents: [], posture: null },
      saveCompanyLibraryDocument: ({ content }) => {
        // Turned on within the save itself: the reads that open the document succeed, and each one
        // after the save throws.
        fails = true
        return about({ content, revision: 'r2' })
      },
    },
    { route: '/company?document=doc-1' },
  )
  await user.click(await screen.findByRole('button', { name: 'Edit' }))
  await user.type(screen.getByLabelText('Document content'), ' And cups.')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByRole('button', { name: 'Edit' })
  // No read could bring this text: they fail by now, and `read` would give only “We sell tea.”
  expect(screen.getByText('We sell tea. And cups.')).toBeVisible()
  expect(screen.queryByText(/could not be saved/)).toBeNull()
})

// Saves stay pending until the test answers them. The first answer comes while another document is
// open and must leave the address alone; the second comes while its own draft is open and must
// lead on to the saved document.
test('a late answer moves nobody, and the saved document is found where its draft was', async () => {
  // One function for each pending save, in the order of the saves; calling it lets that save
  // succeed.
  const answers: (() => void)[] = []
  const stored = [about()]
  const { address, user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: () => stored,
      listOperatingDocuments: { documents: [], posture: null },
      getCompanyLibraryDocument: ({ id }) => stored.find(document => document.id === id)!,
      saveCompanyLibraryDocument: ({ title, content }) =>
        new Promise(resolve => {
          answers.push(() => {
            // The saved document falls into Books, the section that `about` gives. Working
            // documents is thereby empty again and offers its “New document” button to the second
            // `write`.
            const saved = about({ id: `saved-${title}`, title, content })
            stored.push(saved)
            resolve(saved)
          })
        }),
    },
    { route: '/company' },
  )
  // Leaves for “About us” right after pressing save, so the answer is still outstanding when
  // `write` returns.
  const write = async (title: string) => {
    await user.click(await screen.findByRole('button', { name: 'New document' }))
    await user.type(await screen.findByLabelText('Document title'), title)
    await user.click(screen.getByRole('button', { name: 'Save changes' }))
    await user.click(screen.getByRole('button', { name: /^About us/ }))
    await screen.findByText('We sell tea.')
  }
  await write('Prices')
  // Prices is answered while doc-1 is open: its draft goes from the list, but the address stays at
  // doc-1.
  answers[0]!()
  await waitFor(() => expect(screen.queryByText(/draft/i)).toBeNull())
  expect(address()).toBe('/company?document=doc-1')

  await write('Terms')
  await user.click(screen.getByRole('button', { name: /^Terms/ }))
  // What is typed now would be lost with the draft.
  expect(await screen.findByLabelText('Document content')).toBeDisabled()
  // Now the draft itself is open, so its address is replaced by that of the saved document,
  // `saved-Terms`.
  answers[1]!()
  await waitFor(() => expect(address()).toBe('/company?document=saved-Terms'))
  expect(await screen.findByRole('button', { name: 'Edit' })).toBeVisible()
})

test('a new document needs a title, and a draft waits while another document is read', async () => {
  const { address, called, user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: [about()],
      listOperatingDocuments: { documents: [], posture: null },
      getCompanyLibraryDocument: ({ id }) => about({ id }),
      saveCompanyLibraryDocument: input => about({ id: 'doc-2', title: input.title, section: input.section }),
    },
    { route: '/company' },
  )
  // This exact name belongs to the button in the empty Working documents section; the plus buttons
  // are called “New document in …”. Hence the section `working` in the request below.
  await user.click(await screen.findByRole('button', { name: 'New document' }))
  await user.type(await screen.findByLabelText('Document content'), 'Prices')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Add a title before saving.')
  // The missing title is caught before any request is sent, which also makes the later save the
  // first call.
  expect(called('saveCompanyLibraryDocument')).toEqual([])

  await user.click(screen.getByRole('button', { name: /^About us/ }))
  await screen.findByText('We sell tea.')
  expect(screen.getByText('Unsaved draft kept')).toBeVisible()
  await user.click(screen.getByRole('button', { name: /^Untitled draft/ }))
  expect(await screen.findByLabelText('Document content')).toHaveValue('Prices')
  await user.type(screen.getByLabelText('Document title'), 'Prices')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await waitFor(() => expect(address()).toBe('/company?document=doc-2'))
  expect(called('saveCompanyLibraryDocument')[0]?.input).toEqual({
    requestId: expect.any(String),
    workspaceSlug: 'northwind',
    title: 'Prices',
    content: 'Prices',
    section: 'working',
  })
})

test('a new document that is given up leaves its section open', async () => {
  const { address, user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: [about(), about({ id: 'doc-2', title: 'Plans', section: 'working' })],
      listOperatingDocuments: { documents: [], posture: null },
      getCompanyLibraryDocument: ({ id }) => about({ id }),
    },
    { route: '/company' },
  )
  // Working documents already holds Plans, so it shows no “New document” button of its own and the
  // plus button is used.
  await user.click(await screen.findByRole('button', { name: 'New document in Working documents' }))
  await user.type(await screen.findByLabelText('Document content'), 'Prices')
  await user.click(screen.getByRole('button', { name: 'Cancel' }))
  // Giving up the draft opens the first document of its section, here Plans, and not the first
  // book.
  await waitFor(() => expect(address()).toBe('/company?document=doc-2'))
  expect(screen.queryByText(/draft/i)).toBeNull()
  await user.click(screen.getByRole('button', { name: /^Books/ }))
  expect(address()).toBe('/company?document=doc-1')
})

// Edit is pressed but nothing typed, so there is no draft to protect. The pane was opened for r1,
// and once r2 is read it no longer counts as being edited.
test('an editor in which nothing was typed gives way to a newer text', async () => {
  let stored = about()
  const { queryClient, user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: () => [stored],
      listOperatingDocuments: { documents: [], posture: null },
      getCompanyLibraryDocument: () => stored,
    },
    { route: '/company' },
  )
  await user.click(await screen.findByRole('button', { name: 'Edit' }))
  stored = about({ revision: 'r2', content: 'We sell coffee.' })
  // Makes the mounted queries read again, which brings r2 to the open pane.
  await queryClient.invalidateQueries()
  expect(await screen.findByText('We sell coffee.')).toBeVisible()
  expect(screen.getByRole('button', { name: 'Edit' })).toBeVisible()
})
