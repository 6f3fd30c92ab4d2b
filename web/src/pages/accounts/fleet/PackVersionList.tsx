import type {
  ClientMonitoringReply,
  DeviceRuntime,
} from '../../../contracts/accounts/client-monitoring.ts'
import { formatBeijingTime } from '../../../domain/time/beijing-time.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Fold } from './Fold.tsx'
import { shortHash, timeText } from './phrases.ts'

type Channel = NonNullable<DeviceRuntime['publishing']>
type DesiredPacks = ClientMonitoringReply['desiredPacks']

interface PackVersionListProps {
  name: string
  channel?: Channel
  desired: DesiredPacks
}

/** The scripts that a computer has cached, beside those that the service wants it to run. */
export function PackVersionList({ name, channel, desired }: PackVersionListProps) {
  if (!channel) return <p className="soft">{name}：尚未收到版本，需客户端上报。</p>
  return (
    <Fold summary={dotted(name, describeChannel(channel))}>
      <p className="muted">
        获取时间：{timeText(channel.lastRefreshAt)}
        。以下为设备缓存，实际执行版本以对应业务的任务记录为准。
      </p>
      {channel.packs.map((pack) => (
        <PackLine key={`${pack.platformKey} ${pack.contract}`} pack={pack} desired={desired} />
      ))}
    </Fold>
  )
}

function describeChannel({ blocked, enabled, lastRefreshStatus }: Channel): string {
  if (blocked) return '缓存校验受阻'
  if (!enabled) return '未启用'
  return lastRefreshStatus === 'ok' ? '最近获取成功' : '等待成功获取'
}

function PackLine({ pack, desired }: { pack: Channel['packs'][number]; desired: DesiredPacks }) {
  const { platformKey, contract, source, sequence, sha256 } = pack
  const isPack = source === 'pack'
  const [wanted] = desired
    .filter((one) => one.platformKey === platformKey && one.contract === contract)
    .toSorted((a, b) => b.sequence - a.sequence)
  const matches =
    wanted?.sequence === sequence &&
    (wanted.useBuiltin ? source === 'builtin' : isPack && wanted.sha256 === sha256)
  const createdAt = pack.createdAt || (matches ? wanted.createdAt : '')

  return (
    <p title={sha256 || undefined}>
      {dotted(
        platformDisplayName(platformKey),
        `契约 ${contract}`,
        `${isPack ? '脚本包' : '内置'} #${sequence}`,
        isPack && formatBeijingTime(createdAt),
        shortHash(sha256),
      )}
      {' · '}
      {!wanted && '暂无可比较的线上版本'}
      {matches && '与线上一致'}
      {wanted && !matches && <span className="err">与线上 #{wanted.sequence} 不一致</span>}
    </p>
  )
}
