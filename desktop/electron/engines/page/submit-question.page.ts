import { isVisible } from '../../page/visibility.ts'
import type { MonitorRuntime, Submission } from '../page-contract.ts'
import { isEnabled, queryAll } from './chat-page.ts'

const DISABLED_CLASS = /(?:^|[\s_-])disabled(?:$|[\s_-])|cursor-not-allowed/u

/** Clicks at most once. The first visible control decides, even when a later one is enabled. */
export default function submitQuestion({ selectors, enterToSend }: MonitorRuntime): Submission {
  const formButton = document.activeElement
    ?.closest('form')
    ?.querySelector<HTMLElement>('button[type="submit"]')
  const control = [...queryAll(selectors.send), formButton].find((found) => isVisible(found))
  if (!control) return { enter: enterToSend }
  const isBlocked =
    !isEnabled(control) ||
    control.getAttribute('data-disabled') === 'true' ||
    DISABLED_CLASS.test(control.getAttribute('class') ?? '')
  if (isBlocked) return { blocked: true }
  control.click()
  return { clicked: true }
}
