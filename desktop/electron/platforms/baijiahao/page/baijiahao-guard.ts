import { declareByToggle } from '../../kit/staged/page/declaration-toggle.ts'
import { holdsArticle } from '../../kit/staged/page/staged-draft.ts'
import type { StagedGuard } from '../../kit/staged/page/staged-guard.ts'
import { readCover } from './baijiahao-cover.ts'
import { BAIJIAHAO_DRAFT } from './baijiahao-fields.ts'

export const BAIJIAHAO_GUARD: StagedGuard = {
  word: 'Baijiahao',
  labels: ['发布', '发表', '提交', '确认发布', '确认并发布'],
  dialog: { container: '.cheetah-modal', heading: '.cheetah-modal-title' },
  judge: (expected) => ({
    matches: holdsArticle(BAIJIAHAO_DRAFT, expected),
    coverReady: readCover(expected).ready,
    aiReady: !expected.declareAI || declareByToggle({}, {}).verified,
  }),
}
