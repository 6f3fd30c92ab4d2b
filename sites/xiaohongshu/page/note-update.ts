import { hasVariant } from '../../kit/page/editor-kit.ts'
import { element } from '../../kit/page/page-kit.ts'
import { make } from '../../kit/page/widgets.ts'
import { ADDRESSES } from './note-contract.ts'
import { send } from './requests.ts'

const HEARTBEAT_MS = 200
const noteId = new URLSearchParams(location.search).get('id') ?? ''
const save = () => void send('POST', ADDRESSES.update, { note_id: noteId }).catch(() => {})
const beat = () => void send('PUT', ADDRESSES.heartbeat).catch(() => {})

async function showNote(): Promise<void> {
  const [detail] = await Promise.all([
    send('GET', `${ADDRESSES.detail}?note_id=${noteId}&edit_mode=1`),
    send('GET', `${ADDRESSES.binds}?note_id=${noteId}`),
  ])
  const { title = '', desc = '' } = (detail as { data?: Record<string, string> }).data ?? {}
  element('main').append(
    Object.assign(make('<input class="wide">'), { value: title }),
    Object.assign(make('<textarea rows="6"></textarea>'), { value: desc }),
  )
  // A single key would change the note.
  element('main').addEventListener('input', save)
}

if (hasVariant('autosaves')) save()
if (hasVariant('heartbeat')) {
  beat()
  setInterval(beat, HEARTBEAT_MS)
}
void showNote()
