/** What only Toutiao has: an editor that takes nothing but native input, and a form that is slow to follow. */
import { createHash } from 'node:crypto'
import { bindAccount } from '../client/accounts.ts'
import { expect, test } from '../client/fixtures.ts'
import { addTask, publish } from '../client/publishing.ts'

const OBSTACLES = [
  'writing-assistant',
  'side-panel',
  'covered-title',
  'cover-shows-original',
  'ad-dialog',
]

test.describe.configure({ timeout: 240_000 })

test('an article gets past panels, a draft that is restored late and the question about advertising', async ({
  signedIn: client,
  service,
  sites,
}) => {
  const { variants, content } = sites.platforms.toutiao
  for (const variant of OBSTACLES) variants.add(variant)
  content.opensOldDraft = true
  const task = addTask(service, await bindAccount(client, 'toutiao'), { images: 2 })
  await publish(client, task)

  // The form starts with all three options on.
  const fields = { advertise: false, publishWeitoutiao: false, toutiaoFirst: false }
  const [post, ...others] = content.published()
  expect(others).toEqual([])
  expect(post).toMatchObject({ title: task.title, url: task.row.publishedUrl, fields })
  expect(post?.blocks.map((block) => (block.kind === 'image' ? block.image : block.text))).toEqual(
    task.reading,
  )

  const covers = ((post?.fields.covers ?? []) as string[]).map((address) =>
    createHash('sha256')
      .update(content.findUpload(address)?.bytes ?? '')
      .digest('hex'),
  )
  expect(covers).toEqual(task.images.slice(0, 1))
})
