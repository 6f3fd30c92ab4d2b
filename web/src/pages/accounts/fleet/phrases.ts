import { localTime } from '../../../domain/local-time.ts'

export type Labels = Readonly<Record<string, string>>

type Fragment = string | false | 0 | undefined

/** The parts that are there, with a dot between them. */
export const dotted = (...parts: Fragment[]) => parts.filter(Boolean).join(' · ')

/** The parts that are there, with nothing between them. */
export const joined = (...parts: Fragment[]) => parts.filter(Boolean).join('')

/** A newer client may report what has no label here; unless told otherwise it shows as it came. */
export function labelOf(labels: Labels, key: string, fallback = key): string {
  return (Object.hasOwn(labels, key) ? labels[key] : undefined) ?? fallback
}

export const timeText = (time: string) => localTime(time) || '暂无记录'

export const addressText = (address: string) => address && `IP ${address}`

/** A build revision or a digest. */
export const shortHash = (hash: string) => hash.slice(0, 8)
