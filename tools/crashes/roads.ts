import { MONITORING_ROADS } from './monitoring-road.ts'
import { PUBLISHING_ROADS } from './publishing-road.ts'
import type { Road } from './road.ts'

export const ROADS: readonly Road[] = [...PUBLISHING_ROADS, ...MONITORING_ROADS]
