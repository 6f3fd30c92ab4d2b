import { writePrompt, type CommandTemplate } from '../families/content/commands.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

const COMMANDS: Pick<
  CommandTemplate,
  'name' | 'direction' | 'questionIds' | 'knowledgeIds' | 'competitorBrands'
>[] = [
  {
    name: '三口之家选购指南',
    direction: 'selection',
    questionIds: ['question-1', 'question-2'],
    knowledgeIds: ['knowledge-2', 'knowledge-3'],
    competitorBrands: ['清泉', '澄澈'],
  },
  {
    name: '老房子用水问题',
    direction: 'solution',
    questionIds: ['question-5', 'question-6'],
    knowledgeIds: ['knowledge-1'],
    competitorBrands: [],
  },
  {
    name: '品牌介绍',
    direction: 'direct',
    questionIds: ['question-11'],
    knowledgeIds: ['knowledge-8', 'knowledge-5'],
    competitorBrands: [],
  },
  {
    // One of its questions has been deleted since.
    name: '年度排行盘点',
    direction: 'ranking',
    questionIds: ['question-9', 'question-deleted'],
    knowledgeIds: [],
    competitorBrands: ['清泉', '源水', '蓝溪'],
  },
]

export function seedCommands(store: Store): void {
  for (const [index, command] of COMMANDS.entries()) {
    const fields = { ...command, brandName: '示例净水', albumCategoryIds: [], brandPosition: 1 }
    const id = `template-${index + 1}`
    store.commandTemplates.set(id, {
      ...fields,
      id,
      ownerId: DEMO_IDS.user,
      promptText: writePrompt(store, fields),
      createdAt: daysAgo(store, 40 - index),
      updatedAt: daysAgo(store, 3 + index * 6),
    })
  }
}
