import { createAiAssistSession } from './ai-assist-executor.ts'
import hitPoint from './page/hit-point.page.ts?page'
import domSkeleton from './page/skeleton.page.ts?page'

/** For login and engine windows, which run the page functions their own way. */
export const ASSISTANCE_TOOLS = { createSession: createAiAssistSession, domSkeleton, hitPoint }
