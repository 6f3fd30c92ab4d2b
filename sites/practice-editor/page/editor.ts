import { Editor } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import StarterKit from '@tiptap/starter-kit'
import {
  countPublishClicks,
  element,
  onTrusted,
  post,
  renderLate,
} from '../../kit/page/page-kit.ts'
import './editor.css'

const state = element('output')

renderLate(() => {
  const editor = new Editor({ element: element('#body'), extensions: [StarterKit, Image] })
  onTrusted(element('#picture'), 'click', () => choosePicture(editor))
  onTrusted(element('#publish'), 'click', () => publish(editor))
  countPublishClicks(element('#publish'))
})

function choosePicture(editor: Editor): void {
  const chooser = Object.assign(document.createElement('input'), { type: 'file' })
  onTrusted(chooser, 'change', async () => {
    const form = new FormData()
    form.set('image', chooser.files?.[0] ?? '')
    editor.commands.setImage({ src: String(await post('/images', form)) })
  })
  chooser.click()
}

async function publish(editor: Editor): Promise<void> {
  const { value: title } = element<HTMLInputElement>('#title')
  try {
    location.assign(String(await post('/posts', { title, body: editor.getHTML() })))
  } catch {
    state.textContent = '网络异常'
  }
}
