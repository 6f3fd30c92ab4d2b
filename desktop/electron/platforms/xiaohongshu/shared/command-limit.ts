/**
 * For one protocol command around the publish click: as long as any page command may take. It only ends
 * a hang, and whatever it cuts short on a slow computer leaves a note uncertain.
 */
export const COMMAND_LIMIT_MS = 5000
