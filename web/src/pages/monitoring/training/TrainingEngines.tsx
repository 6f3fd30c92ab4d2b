import type { MonitorTrainingFacet } from '#bridge/monitor-training-channel.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { actOnLogins, findLogin, type LoginAction } from '../shared/engine-logins.ts'
import { EngineLoginCard, EngineLoginGrid } from '../shared/EngineLoginCard.tsx'
import type { Training } from './use-training.ts'

interface TrainingEnginesProps {
  training: Training
  facet: MonitorTrainingFacet
  roleName: string
}

export function TrainingEngines({ training, facet, roleName }: TrainingEnginesProps) {
  const { busy, running } = training.action
  const disabled = busy || training.isRunning
  const act = (name: string, action: LoginAction, engines: readonly EngineKey[]) =>
    training.runExclusive(name, (step) =>
      actOnLogins(step, facet, { action, engines }, training.updateLogins),
    )
  return (
    <Card
      data-training-engines
      title="本机 AI 引擎独立会话"
      description={`使用当前${roleName}账号独立加密保存的 AI 登录态，与名下客户设备互不干扰。多轮训练前请确保所选引擎为「已登录」。`}
      actions={
        <Button
          kind="quiet"
          icon="refresh-cw"
          busy={running === 'checkAll'}
          disabled={disabled}
          onClick={() => act('checkAll', 'check', ENGINE_KEYS)}
        >
          全部刷新
        </Button>
      }
    >
      <EngineLoginGrid>
        {ENGINE_KEYS.map((engine) => {
          const login = findLogin(training.logins, engine)
          return (
            <EngineLoginCard
              key={engine}
              data-training-engine={engine}
              name={engineLabel(engine)}
              login={login}
              isRead={login !== undefined}
              disabled={disabled}
              checking={running === `check:${engine}`}
              onAction={(action) => act(`${action}:${engine}`, action, [engine])}
            />
          )
        })}
      </EngineLoginGrid>
    </Card>
  )
}
