import type { XiaohongshuFinalGuardIntent } from '../final-form-contract.ts'

/**
 * Answers the guard's verdict on a publish event in the very task that brings the event. The platform's
 * page leaves with its reply, often before a question from the host could reach it.
 */
export default function witnessPublishEvent(
  _input: null,
  guard: (command: string) => Partial<XiaohongshuFinalGuardIntent>,
): Promise<object> {
  return new Promise((resolve) => {
    function tellVerdict(): void {
      const intent = guard('final-form-guard-intent')
      if (intent.consumed || intent.revoked) resolve(intent)
    }
    // The window hears the event before the guard can stop it. The microtask runs once it is judged.
    addEventListener('publish', () => queueMicrotask(tellVerdict), true)
  })
}
