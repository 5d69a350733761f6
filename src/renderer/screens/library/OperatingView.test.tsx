/*
 * Checks operating documents through the whole Company screen, opened at `section=operating`,
 * where the first of them is shown. The tests follow which scope and revision a save sends, what a
 * refusal leaves in the editor, how an archived document comes back, and whether an approved
 * change reaches the open text. Stored documents are read through functions, so a test can replace
 * them between two steps.
 */
import type { OperatingDocumentWithContent } from '@quorvane/api-server'
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { actionRecord } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Company } from './Company.tsx'

/**
 * A baseline document, which has neither an id nor a revision of its own; tests override scope and
 * revision together.
 */
const rules = (own: Partial<OperatingDocumentWithContent> = {}): OperatingDocumentWithContent => ({
  slug: 'build-rules',
  kind: 'rules',
  title: 'Building',
  lanes: ['build'],
  scope: 'baseline',
  id: '',
  revision: '',
  editable: true,
  updatedAt: null,
  editedBy: null,
  archived: false,
  content: 'Test it.',
  ...own,
})

/**
 * The library is empty, so nothing but the operating document can be open. `save` only answers:
 * what is read afterwards is still whatever `stored` gives.
 */
const open = (stored: () => OperatingDocumentWithContent, save: () => OperatingDocumentWithContent) =>
  renderScreen(
    <Company />,
    {
      listCompanyLibrary: [],
      listDecisionQueue: [],
      listOperatingDocuments: () => ({ documents: [stored()], posture: null }),
      getOperatingDocument: stored,
      saveOperatingDocument: save,
    },
    { route: '/company?section=operating' },
  )

// Each row gives the stored scope, the button pressed, the scope sent and the revision expected
// with it. In the third, an account document at r1 is saved for the workspace: r1 belongs to the
// account's version, so no revision is sent.
test.each([
  ['baseline', 'Save for all my companies', 'account', undefined],
  ['account', 'Save for all my companies', 'account', 'r1'],
  ['account', 'Save for this company', 'workspace', undefined],
  ['workspace', 'Save for this company', 'workspace', 'r1'],
] as const)(
  'from %s, “%s” names the revision only of its own scope',
  async (scope, button, target, expected) => {
    const stored = rules({ scope, revision: scope === 'baseline' ? '' : 'r1' })
    const { called, user } = open(
      () => stored,
      () => stored,
    )
    await user.click(await screen.findByRole('button', { name: 'Edit' }))
    await user.type(screen.getByLabelText('Operating document content'), ' Twice.')
    await user.click(screen.getByRole('button', { name: button }))
    await screen.findByText(/^Saved for/)
    const { input } = called('saveOperatingDocument')[0]!
    expect(input).toMatchObject({ scope: target, content: 'Test it. Twice.' })
    // Checked apart from the object above, so that undefined is compared as strictly as r1.
    expect((input as { expectedRevision?: string }).expectedRevision).toBe(expected)
  },
)

// Every save is refused here, including the one after Keep mine, so the typed text has to outlast
// three refusals.
test('a refused save keeps the text, and pressing again doesn’t overwrite the newer one unseen', async () => {
  let stored = rules({ scope: 'workspace', revision: 'r1' })
  const { called, user } = open(
    () => stored,
    () => {
      throw refusal('CONFLICT', 'This changed since you opened it.')
    },
  )
  await user.click(await screen.findByRole('button', { name: 'Edit' }))
  await user.type(screen.getByLabelText('Operating document content'), ' Twice.')
  // Comes after the typing, so the editor still rests on r1.
  stored = { ...stored, revision: 'r2', content: 'Ship it.' }

  await user.click(screen.getByRole('button', { name: 'Save for this company' }))
  await screen.findByRole('button', { name: 'Keep mine' })
  const revisions = () =>
    called('saveOperatingDocument').map(
      call => (call.input as { expectedRevision?: string }).expectedRevision,
    )
  // Pressed again without a choice, it must name r1 once more and be refused, rather than slip
  // over to r2.
  await user.click(screen.getByRole('button', { name: 'Save for this company' }))
  await user.click(await screen.findByRole('button', { name: 'Keep mine' }))
  await user.click(screen.getByRole('button', { name: 'Save for this company' }))
  expect(screen.getByLabelText('Operating document content')).toHaveValue('Test it. Twice.')
  // Only Keep mine moves the text on to r2: the first two saves name r1, the third r2.
  expect(revisions()).toEqual(['r1', 'r1', 'r2'])
})

// The quoted first line and the blank line after it are dropped, so “Test it.” alone is sent, with
// `archived` off and the stored revision r1.
test('restores an archived document without the line that says so', async () => {
  const stored = rules({
    scope: 'workspace',
    revision: 'r1',
    archived: true,
    content: '> Archived on 2026-03-02\n\nTest it.',
  })
  const { called, user } = open(
    () => stored,
    () => stored,
  )
  await user.click(await screen.findByRole('button', { name: 'Restore' }))
  await screen.findByText('Restored')
  expect(called('saveOperatingDocument')[0]!.input).toMatchObject({
    content: 'Test it.',
    archived: false,
    expectedRevision: 'r1',
  })
})

test('an approved change of the guidance is read at once', async () => {
  let stored = rules()
  const payload = {
    slug: 'build-rules',
    title: 'Building',
    scope: 'workspace',
    archive: false,
    reason: '',
    sources: [],
    before: 'Test it.',
    after: 'Test it twice.',
  }
  const { user } = renderScreen(
    <Company />,
    {
      listCompanyLibrary: [],
      // The proposal waits as long as the document has no revision. Approving gives it r1, and the
      // next read of the queue is empty.
      listDecisionQueue: () =>
        stored.revision ? [] : [actionRecord({ type: 'update_operating_document', payload })],
      listOperatingDocuments: () => ({ documents: [stored], posture: null }),
      getOperatingDocument: () => stored,
      decideAction: () => {
        // Changed nowhere else, so the new text can show in the document only if it is read again
        // after the approval.
        stored = rules({ scope: 'workspace', revision: 'r1', content: payload.after })
        return { status: 'Executed' }
      },
    },
    { route: '/company?section=operating' },
  )
  await screen.findByText('Test it.')
  await user.click(await screen.findByRole('button', { name: 'Approve' }))
  // Only a paragraph counts, so the same words in another kind of element wouldn't pass for the
  // document's text.
  expect(await screen.findByText('Test it twice.', { selector: 'p' })).toBeVisible()
})
