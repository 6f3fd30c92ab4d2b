/** The declaration that AI had a hand in the work. Accounts are shown it in several forms. */
import { all, isLeaf, only } from '../../../page/elements.ts'
import { BUTTONS, isEnabled } from '../../kit/page/controls.ts'
import { allWordsOf } from '../../kit/page/page-basics.ts'
import type { DeclarationStep, DouyinCommands, TargetAnswer } from '../douyin-commands.ts'
import {
  actionTarget,
  announceChange,
  classOf,
  classWith,
  DIALOG,
  find,
  hasLabel,
  isShown,
  MODAL,
} from './douyin-search.ts'

const AI_LABEL = ['内容由AI生成']
const AI_OPTION = /AI生成|含AI|AIGC/iu
const AI_CHOICE = /AI生成|含AI|AIGC|AI创作|疑似使用.*AI/iu
const BOX_WORDS = /自主声明|内容由AI生成|内容为个人观点|内容为转载|内容含营销|虚构演绎|无需添加/u
const ROLES = '[role="checkbox"],[role="switch"],[role="radio"],[role="option"]'

interface Declaration {
  verified: boolean
  /** The host's next click, for the forms that take only a person's. */
  click?: { step: DeclarationStep; control: Element }
  /** For the forms that the page can set itself. */
  write?: () => void
}

export function declareAi({ write }: { write?: boolean }): DouyinCommands['ai']['answer'] {
  let declaration = findDeclaration()
  if (write && declaration?.write && !declaration.verified) {
    declaration.write()
    declaration = findDeclaration()
  }
  const { verified = false, click } = declaration ?? {}
  return { available: declaration !== undefined, verified, ...(click && { step: click.step }) }
}

export function declarationTarget(step: DeclarationStep): TargetAnswer {
  const { verified, click } = findDeclaration() ?? {}
  if (click?.step === step) return actionTarget(click.control, step)
  return { ready: false, reason: verified ? 'already-verified' : 'step-mismatch' }
}

function findDeclaration(): Declaration | undefined {
  return inDialog() ?? inBox() ?? inSelect() ?? inInput() ?? inRole() ?? behindTrigger()
}

function inDialog(): Declaration | undefined {
  const saying = /对作品内容添加声明|请选择声明类型/u
  const within = only(find(`.semi-modal-content,${DIALOG}`, { saying }))
  const option = within && only(find('label,[role="radio"]', { within, labels: AI_LABEL }))
  if (!option) return undefined
  const isChosen =
    option.matches('.semi-radio-checked,[aria-checked="true"]') ||
    option.querySelector('input[type="radio"]:checked') !== null
  const button = only(find(BUTTONS, { within, labels: ['确定'] }).filter(isEnabled))
  return isChosen && button ? due('douyin-ai-confirm', button) : due('douyin-ai-select', option)
}

function inBox(): Declaration | undefined {
  const box = only(find(classWith('selectBox'), { saying: BOX_WORDS }))
  if (!box) return undefined
  return hasLabel(box, AI_LABEL) ? { verified: true } : due('douyin-ai-open', box)
}

function inSelect(): Declaration | undefined {
  const isAi = (option: Element) => AI_OPTION.test(allWordsOf(option))
  const lists = find<HTMLSelectElement>('select')
  const select = only(lists.filter(({ options }) => [...options].some(isAi)))
  if (!select) return undefined
  return {
    verified: [...select.selectedOptions].some(isAi),
    write() {
      select.selectedIndex = [...select.options].findIndex(isAi)
      announceChange(select)
    },
  }
}

function inInput(): Declaration | undefined {
  const inputs = all<HTMLInputElement>(document, 'input[type="checkbox"],input[type="radio"]')
  const input = only(inputs.filter((one) => !one.closest(MODAL) && isLabelledAi(one)))
  if (!input) return undefined
  return {
    verified: input.checked,
    write() {
      input.click()
      if (input.checked) return
      input.checked = true
      announceChange(input)
    },
  }
}

function isLabelledAi({ parentElement }: HTMLInputElement): boolean {
  const labels = `label,${classWith('checkbox', 'radio', 'declare', 'statement')}`
  const label = parentElement?.closest(labels) ?? parentElement
  return label !== null && isShown(label) && AI_CHOICE.test(allWordsOf(label))
}

function inRole(): Declaration | undefined {
  const control = only(find(ROLES, { outside: MODAL, saying: AI_CHOICE }))
  if (!control) return undefined
  const verified =
    control.matches('[aria-checked="true"],[aria-selected="true"]') ||
    /\b(?:checked|selected|active)\b/iu.test(classOf(control))
  return { verified, write: () => control.click() }
}

function behindTrigger(): Declaration | undefined {
  const labels = ['添加声明', '自主声明', '内容声明', '创作声明']
  const trigger = only(find('body *', { labels }).filter(isLeaf))
  return trigger && due('douyin-ai-open', trigger)
}

function due(step: DeclarationStep, control: Element): Declaration {
  return { verified: false, click: { step, control } }
}
