import { SOHU } from '../../../core/settings/platforms.ts'
import { answerOn } from './sohu-dispatch.ts'

export default function sohuEditorCommand(command: string, input: object = {}): unknown {
  const isOn = (host: string) => location.origin === `https://${host}`
  if (!isOn(SOHU.creatorHost) && !isOn(SOHU.articleHost)) return { ready: false, login: true }
  return answerOn(location.href, command, input)
}
