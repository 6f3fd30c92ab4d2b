import { HANDOFF_NOTICE_ID } from '../command-contract.ts'

/** Replaces what the notice says, unless the user has put it away, which they still can. */
export default function completeNotice(text: string): void {
  const notice = document.getElementById(HANDOFF_NOTICE_ID)
  notice?.setAttribute('role', 'status')
  notice?.replaceChildren(...notice.querySelectorAll('button'), text)
}
