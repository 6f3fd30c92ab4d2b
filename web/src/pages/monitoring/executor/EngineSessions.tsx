import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { engineShortLabel } from '../../../domain/monitor-engines.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { actOnLogins, findLogin, type LoginAction } from '../shared/engine-logins.ts'
import { EngineLoginCard, EngineLoginGrid } from '../shared/EngineLoginCard.tsx'
import { loginExpiryNotice, UNTRIED_LOGIN } from './login-notices.ts'
import type { Executor } from './use-executor.ts'

export function EngineSessions({ executor }: { executor: Executor }) {
  const { facet } = executor
  const disabled = executor.acting || executor.queueBusy
  const checkingAll = executor.action === 'check'
  const act = (name: string, action: LoginAction, engines: readonly EngineKey[]) =>
    executor.act(name, async (step) => {
      if (!facet) throw new Error(executor.needsDesktop)
      await actOnLogins(step, facet, { action, engines }, executor.updateLogins)
    })

  return (
    <Card data-monitor-engines>
      <div className="vyr-card-head gap-y-0.5">
        <h2>本机 AI 网页会话</h2>
        <Chip>VYR 独立会话</Chip>
        <Button
          kind="quiet"
          icon="refresh-cw"
          className="-my-1 ml-auto"
          busy={checkingAll}
          disabled={disabled}
          onClick={() => act('check', 'check', ENGINE_KEYS)}
        >
          {checkingAll ? '正在全部刷新…' : '全部刷新'}
        </Button>
        <p className="cap muted w-full">
          打开本页后会自动检测已保存的登录，执行中的引擎将在空闲后检测。检测不会发送提问；也可单独刷新或全部刷新。登录会话仅由当前电脑的
          VYR 加密保存。
        </p>
      </div>
      <EngineLoginGrid>
        {ENGINE_KEYS.map((engine) => {
          const login = findLogin(executor.logins, engine)
          return (
            <EngineLoginCard
              key={engine}
              data-monitor-engine={engine}
              name={engineShortLabel(engine)}
              login={login}
              isRead={!facet || login !== undefined}
              disabled={disabled}
              checking={executor.action === `check:${engine}`}
              onAction={(action) => act(`${action}:${engine}`, action, [engine])}
            >
              <LoginFacts login={login} />
            </EngineLoginCard>
          )
        })}
      </EngineLoginGrid>
    </Card>
  )
}

function LoginFacts({ login }: { login: EngineLoginSnapshot | undefined }) {
  const scripts = login?.pageScripts
  const expiry = login && loginExpiryNotice(login)
  return (
    <div className="cap muted num">
      {scripts && (
        <p>网页适配：{scripts.source === 'pack' ? `热更新 #${scripts.sequence}` : '客户端内置'}</p>
      )}
      <p>{checkText(login)}</p>
      {login?.savedAt && (
        <p>
          {login.lastSuccessAt ? `最近成功提问：${localTime(login.lastSuccessAt)}` : UNTRIED_LOGIN}
        </p>
      )}
      {expiry && <p className={expiry.isUrgent ? 'text-danger' : 'text-warning'}>{expiry.text}</p>}
    </div>
  )
}

function checkText(login: EngineLoginSnapshot | undefined): string {
  if (!login?.checkedAt) return login?.status === 'saved' ? '即将自动检测' : '尚无检测结果'
  return `检测于 ${new Date(login.checkedAt).toLocaleTimeString('zh-CN', { hourCycle: 'h23' })}`
}
