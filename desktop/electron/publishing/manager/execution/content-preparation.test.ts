import { expect, test } from 'vitest'
import type { PrepareOptions } from '../../adapter-contract.ts'
import { publishingScene } from '../../testing.ts'

test('an adapter hears that what it has prepared is not needed, when the login was renewed meanwhile', async () => {
  const scene = await publishingScene()
  const { manager, adapter, context } = scene.startHost()
  const { id } = await scene.addTask()
  let signal: AbortSignal | undefined
  adapter.prepare = async (options) => {
    signal = (options as PrepareOptions).signal
    await scene.authorize()
    return { title: options.article.title }
  }

  await manager.prepare(context, id)
  const approval = manager.approve(context, id, { automatic: true })
  await expect(approval).rejects.toMatchObject({ code: 'CREDENTIAL_CHANGED' })
  expect(signal?.aborted).toBe(true)
})
