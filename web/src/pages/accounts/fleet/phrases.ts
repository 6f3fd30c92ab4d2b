import { localTime } from '../../../domain/time/local-time.ts'

export const timeText = (time: string) => localTime(time) || '暂无记录'

export const addressText = (address: string) => address && `IP ${address}`

/** A build revision or a digest. */
export const shortHash = (hash: string) => hash.slice(0, 8)
