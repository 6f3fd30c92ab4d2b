import { isPublishId } from '#bridge/identifiers.ts'
import { isPlatformKey } from '#bridge/platforms.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { platformCookies } from '../../accounts/login-rules/login-recognition.ts'
import type { CredentialRecord } from '../../accounts/vault/credential-record.ts'
import type { CredentialVault } from '../../accounts/vault/credential-vault.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'

/** The account's login was found wanting before any claim was sent: the task is untouched. */
export class CredentialPreflightError extends UserFacingError {
  constructor(cause: unknown) {
    const { code, message } =
      cause instanceof UserFacingError
        ? cause
        : { code: 'CREDENTIAL_UNAVAILABLE', message: '无法检查本机登录凭证，未领取任务' }
    super(code, message, { cause })
    this.name = 'CredentialPreflightError'
  }
}

/** The stored login of a task's account, as long as it has a cookie that is still valid. */
export async function credentialForTask(
  vault: Pick<CredentialVault, 'read'>,
  context: PublishingContext,
  { accountId, platformKey }: { accountId: string; platformKey: string },
  now: () => number,
): Promise<CredentialRecord> {
  context.assertCurrent()
  if (!isPublishId(accountId) || !isPlatformKey(platformKey)) {
    publishFail('INVALID_SERVER_RESPONSE', '发布任务账号无效，未打开平台')
  }
  const credential = await vault.read(context.ownerId, accountId)
  context.assertCurrent()
  if (credential?.platformKey === platformKey && !credential.pendingSync) {
    if (platformCookies(platformKey, credential.cookies, now()).length > 0) return credential
    if (platformCookies(platformKey, credential.cookies, 0).length > 0) {
      publishFail(
        'CREDENTIAL_MISSING',
        '本机保存的目标账号登录凭证已过期，请先刷新或重新授权平台账号',
      )
    }
  }
  return publishFail('CREDENTIAL_MISSING', '此电脑没有可用的目标账号凭证，请先完成平台授权')
}

export function failPreflight(error: unknown): never {
  throw new CredentialPreflightError(error)
}
