import { call } from './call.ts'

export const brand = {
  platformBrand: () => call('GET', '/settings/platform-brand', { retainSession: true }),
}
