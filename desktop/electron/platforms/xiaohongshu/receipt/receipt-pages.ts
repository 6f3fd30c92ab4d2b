import xiaohongshuCreatorManagerCommand from './page/creator-manager.page.ts?page'
import xiaohongshuLongformReceiptCommand from './page/longform-receipt.page.ts?page'

export const MANAGER_ISOLATED_COMMANDS = {
  'creator-published-tab-target': xiaohongshuCreatorManagerCommand,
  'creator-manager-read': xiaohongshuCreatorManagerCommand,
}

export const RECEIPT_ISOLATED_COMMANDS = {
  ...MANAGER_ISOLATED_COMMANDS,
  'longform-public': xiaohongshuLongformReceiptCommand,
}
