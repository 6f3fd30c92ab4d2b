import { writePrompt, type CommandTemplate } from '../families/content/commands.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

type Command = [
  name: string,
  direction: CommandTemplate['direction'],
  questions: (number | 'deleted')[],
  knowledge: number[],
  competitorBrands?: string[],
]

/** The last changed first. Those with a deleted question need a review. */
const COMMANDS: Command[] = [
  ['三口之家选购指南', 'selection', [1, 2], [2, 3], ['清泉', '澄澈']],
  ['老房子用水问题', 'solution', [5, 6], [1]],
  ['品牌介绍', 'direct', [11], [8, 5]],
  ['年度排行盘点', 'ranking', [9, 'deleted'], [], ['清泉', '源水', '蓝溪']],
  ['母婴用水怎么挑', 'selection', [2], [2], ['澄澈']],
  ['租房也能装', 'selection', [3, 4], [3]],
  ['没有电源的厨房', 'solution', [7], [1, 3]],
  ['经销商进货参考', 'wholesale', [8], [8], ['源水']],
  ['小户型机型榜', 'ranking', [10], [2], ['清泉', '蓝溪']],
  ['清洗与保养', 'solution', [12], [5]],
  ['废水再利用', 'solution', [13], []],
  ['去年双十一导购', 'selection', ['deleted'], [2], ['清泉']],
]

export function seedCommands(store: Store): void {
  for (const [index, command] of COMMANDS.entries()) {
    const [name, direction, questions, knowledge, competitorBrands = []] = command
    const fields = {
      name,
      direction,
      brandName: '示例净水',
      questionIds: questions.map((question) => `question-${question}`),
      knowledgeIds: knowledge.map((item) => `knowledge-${item}`),
      albumCategoryIds: [],
      competitorBrands,
      brandPosition: 1,
    }
    const id = `template-${index + 1}`
    store.commandTemplates.set(id, {
      ...fields,
      id,
      ownerId: DEMO_IDS.user,
      promptText: writePrompt(store, fields),
      createdAt: daysAgo(store, 40 + index),
      updatedAt: daysAgo(store, 3 + index * 3),
    })
  }
}
