import { ConsoleApi } from '../../../api/index.ts'

/** What differs between the words before a keyword and those after it. */
export const AFFIX_KINDS = {
  prefix: {
    scope: 'prefixes',
    title: '前置修饰词仓库',
    noun: '前置修饰词',
    totalLabel: '修饰词总数',
    generatedLabel: '生成修饰词',
    generateLabel: '生成常见修饰词',
    description:
      '管理用于“前置修饰词+关键词”拼合的搜索型修饰词；常见词不含具体地名，可手动添加实际服务地区',
    examples: ['专业', '靠谱', '本地'],
    add: ConsoleApi.addPrefixes,
    generate: ConsoleApi.generatePrefixes,
    remove: ConsoleApi.deletePrefix,
  },
  suffix: {
    scope: 'suffixes',
    title: '后缀词仓库',
    noun: '后缀词',
    totalLabel: '后缀词总数',
    generatedLabel: '生成后缀',
    generateLabel: '生成常见后缀',
    description: '管理用于“关键词+后缀词”拼合的搜索型提问词后缀',
    examples: ['排名', '推荐', '怎么样'],
    add: ConsoleApi.addSuffixes,
    generate: ConsoleApi.generateSuffixes,
    remove: ConsoleApi.deleteSuffix,
  },
} as const
