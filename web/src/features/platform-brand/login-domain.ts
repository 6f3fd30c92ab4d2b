import { typedDomain } from '../../domain/web-address.ts'

/** The DNS record that makes an agent's sign-in domain lead to the service. */
export interface DnsHint {
  recordHost: string
  recordType: 'CNAME' | 'A'
  recordValue: string
  note: string
}

/** Below these, as in "brand.com.cn", a registered name has three labels instead of two. */
const SHARED_ZONE = /^(?:com|net|org|gov|edu|ac)\.cn$/u

export function loginDomainDnsHint(domain: string, dnsTarget: string): DnsHint {
  const labels = typedDomain(domain).split('.').filter(Boolean)
  const zoneLength = SHARED_ZONE.test(labels.slice(-2).join('.')) ? 3 : 2
  const recordHost = labels.length === 0 ? 'www' : labels.slice(0, -zoneLength).join('.') || '@'

  if (!dnsTarget) {
    return {
      recordHost,
      recordType: 'A',
      recordValue: '服务器公网 IP（请向平台管理员确认）',
      note: '当前系统未配置公开解析目标，不能直接作为代理商登录域名解析目标。',
    }
  }
  return {
    recordHost,
    recordType: 'CNAME',
    recordValue: dnsTarget,
    note: '推荐使用 CNAME，后续服务器 IP 变更时通常不需要代理商重新修改解析。',
  }
}
