import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { expect, test } from 'vitest'
import { runXiaohongshuImageCommand } from './image-opening.ts'
import { SourceBindingHost, type SendCommand } from './source-binding.ts'

const marker = `VYR配图${'a'.repeat(32)}_0`
const SPEC = { title: '标题', text: '正文', images: [{ marker }], imageKeys: [] }
const IMAGE = { mime: 'image/png', base64: '' }

/** Its page answers every command with the input that has reached it. */
function bindingHost(whileTaking = () => {}) {
  const contents = new EventEmitter()
  const echo: SendCommand = async (_name, input) => input
  const host = new SourceBindingHost({
    contents: contents as unknown as WebContents,
    native: {
      armImageUpload: async () => true,
      discardImage: async () => {},
      async takeImageUpload() {
        whileTaking()
        return { uploaded: true, method: 'DOM.setFileInputFiles' }
      },
    },
    command: echo,
    runImage: echo,
    onArm: () => {},
  })
  const navigate = (isSameDocument: boolean) =>
    contents.emit('did-start-navigation', { isMainFrame: true, isSameDocument })
  return { host, navigate }
}

test('only the host says that a file was armed and delivered, for one marker in one document', async () => {
  const { host, navigate } = bindingHost()
  const forged = { marker, sourceAttempt: 'mine', sourceDelivery: true }
  expect(await host.command('image', forged)).toMatchObject({ reason: 'not-armed' })
  expect(await host.command('source-check', forged)).toEqual({ marker })

  await host.armImageUpload(IMAGE, SPEC)
  expect(await host.command('imageConfirm', forged)).toMatchObject({ reason: 'attempt-mismatch' })
  expect(await host.command('image', forged)).toEqual({
    marker,
    sourceAttempt: expect.stringMatching(/^[\da-f-]{36}$/u),
    sourceSpec: SPEC,
    sourceDelivery: false,
  })
  expect(await host.command('image', { marker: 'other' })).toMatchObject({
    reason: 'attempt-mismatch',
  })

  await host.takeImageUpload()
  navigate(true)
  expect(await host.command('imageConfirm', { marker })).toMatchObject({ sourceDelivery: true })
  navigate(false)
  expect(await host.command('imageConfirm', { marker })).toMatchObject({ reason: 'not-armed' })
})

test('a delivery counts for nothing when the document went meanwhile', async () => {
  const { host, navigate } = bindingHost(() => navigate(false))
  await host.armImageUpload(IMAGE, SPEC)
  expect(await host.takeImageUpload()).toEqual({ uploaded: false, reason: 'document-changed' })
})

test('a spec with a foreign marker arms nothing', async () => {
  const { host } = bindingHost()
  const spec = { ...SPEC, images: [{ marker: marker.toUpperCase() }] }
  await expect(host.armImageUpload(IMAGE, spec)).rejects.toThrow('Invalid XHS source binding spec')
  expect(await host.takeImageUpload()).toEqual({ uploaded: false, reason: 'not-armed' })
})

test('a caret that is lost between the two reads opens no chooser', async () => {
  const answers = [
    { opened: true, positionPreparation: true },
    { prepared: true },
    { ready: true },
    { ready: false, reason: 'position-changed' },
  ]
  const window = {
    command: async () => answers.shift() ?? {},
    withImagePickerTrigger: () => Promise.reject(new Error('opened')),
  }
  expect(await runXiaohongshuImageCommand(window, 'image', { marker })).toMatchObject({
    opened: false,
    reason: 'position-changed',
  })
})
