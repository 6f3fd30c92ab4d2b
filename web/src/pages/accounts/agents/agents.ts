import { ConsoleApi } from '../../../api/index.ts'
import { normalizeAccountList } from '../shared/account-list.ts'

export const AGENTS = {
  load: async () => normalizeAccountList(await ConsoleApi.agents(), 'agent'),
  update: ConsoleApi.updateAgent,
}
