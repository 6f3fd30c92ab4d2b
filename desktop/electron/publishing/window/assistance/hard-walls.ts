import type { AiAssistDecision } from '../../../assist/assist-contract.ts'
import { marksOf } from '../../publishing-error.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'

/** A window is handed over only where a person can pass the wall in it. */
const HARD_WALLS = new Map<unknown, { code: string; text: string; closes?: true }>([
  ['login-required', { code: 'LOGIN_REQUIRED', text: '登录已失效，请重新登录授权后再发布' }],
  [
    'verification-required',
    { code: 'VERIFICATION_REQUIRED', text: '触发安全验证，请在保留的窗口完成验证后继续' },
  ],
  [
    'quota-exceeded',
    { code: 'DAILY_LIMIT_REACHED', text: '今日发文次数已达平台上限，未重复提交', closes: true },
  ],
  [
    'qualification-required',
    { code: 'REALNAME_REQUIRED', text: '要求先完成实名认证或账号入驻，暂时无法发布', closes: true },
  ],
  [
    'account-banned',
    { code: 'ACCOUNT_RESTRICTED', text: '账号当前处于受限或封禁状态，无法发布', closes: true },
  ],
])

/** Ends the command when the service sees something that no automation can pass. */
export function throwForAiHardWall(
  controlled: ControlledWindow,
  { verdict, hardWallKind, userMessage }: AiAssistDecision,
): void {
  const wall = verdict === 'hard-wall' ? HARD_WALLS.get(hardWallKind) : undefined
  if (!wall) return
  const error = controlled.error(wall.code, userMessage || controlled.definition.name + wall.text)
  if (wall.closes) marksOf(error).closeWindowOnHandoff = true
  throw error
}
