import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { acknowledge, button, field, rowOf, see } from '../../features/testing/page-steps.tsx'
import { KeywordsPage } from './keywords/KeywordsPage.tsx'
import { BrandSettingsPanel } from './profile/BrandSettingsPanel.tsx'
import { QuestionsPage } from './questions/QuestionsPage.tsx'

const unusedKeyword = {
  id: 'unused',
  ownerId: DEMO_IDS.user,
  keyword: '多余的词',
  status: 'active',
  createdAt: new Date(0).toISOString(),
  contentCount: 0,
} as const

const unusedRow = rowOf('多余的词')
const removeKeyword = async () => {
  await unusedRow.getByRole('button', { name: /删除/u }).click()
  await button('确认删除').click()
}

const question = field('提问词')
const editQuestion = async (text: string) => {
  if (!question.query()) await button('编辑提问词').click()
  await question.fill(text)
  await button('保存').click()
}

const savePhone = async (phone: string) => {
  await field('联系电话').fill(phone)
  await button('保存配置').click()
}

playLostWrites({
  'deleting a keyword': {
    write: 'DELETE /api/brand-keywords/:id',
    as: 'user',
    page: () => <KeywordsPage />,
    given: ({ store }) => store.keywords.set('unused', unusedKeyword),
    act: removeKeyword,
    async next() {
      await acknowledge('可能已经生效')
      // Enabled once the list has been read again; then the row is gone, or there to be deleted.
      await button('删除行业关键词 净水器滤芯').click({ trial: true })
      if (unusedRow.query()) await removeKeyword()
    },
    stored: ({ store }) => store.keywords.has('unused'),
    becomes: false,
  },

  'editing a question': {
    write: 'PUT /api/brand-keywords/questions/:id',
    as: 'user',
    page: () => <QuestionsPage />,
    act: () => editQuestion('滤芯多久换？'),
    async next() {
      await button('知道了').click()
      await editQuestion('滤芯多久换一次？')
    },
    stored: ({ store }) =>
      [...store.questions.values()].flatMap(
        ({ question: text }) => text.match(/^滤芯多久换.*/u) ?? [],
      ),
    becomes: ['滤芯多久换一次？'],
  },

  'a wrong phone number, and back': {
    write: 'PUT /api/settings/brand',
    as: 'user',
    page: () => <BrandSettingsPanel />,
    given: ({ store }) => (store.brandProfiles.get(DEMO_IDS.user)!.contactPhone = '400-1'),
    act: () => savePhone('400-2'),
    async next() {
      await see(/配置已保存|可能已经生效/u)
      await savePhone('400-1')
      await see(/配置已保存|配置未修改/u)
    },
    stored: ({ store }) => store.brandProfiles.get(DEMO_IDS.user)?.contactPhone,
    becomes: '400-1',
  },
})
