import { GRANTS_NOTHING } from '../final-form-contract.ts'
import { isOnCreatorHost } from '../final-form-rules.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { scanFinalForm } from './form-scan.ts'

/** Reads the whole final form in one page task, so that nothing changes meanwhile. */
export default function readXiaohongshuFinalFormDom(): object {
  try {
    must(isOnCreatorHost(location.href), 'unsupported-origin')
    return scanFinalForm({ inHidden: false }).form
  } catch (error) {
    const reason = reasonOf(error, 'final-form-structure')
    return { version: 1, ready: false, complete: false, reason, ...GRANTS_NOTHING }
  }
}
