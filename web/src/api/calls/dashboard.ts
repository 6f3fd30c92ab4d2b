/*
 * Sends fixed GET requests under `/dashboard` and hands the replies on with no parser.
 */
import { call } from '../call.ts'

export const dashboard = {
  overview: () => call('GET', '/dashboard/overview'),
  brandOverview: () => call('GET', '/dashboard/brand-overview'),
  trends: () => call('GET', '/dashboard/trends'),
  engineDistribution: () => call('GET', '/dashboard/engine-distribution'),
}
