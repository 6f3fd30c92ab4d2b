import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { button } from '../../features/testing/page-steps.tsx'
import { OfficialMediaAdminPage } from './OfficialMediaAdminPage.tsx'
import { tick } from './testing.tsx'

const ADMIN = '/api/official-media/admin'
const dialog = page.getByRole('dialog')
const field = (label: string) => dialog.getByLabelText(label, { exact: true })

async function save() {
  await button('核对媒体资源').click()
  await tick('已核对价格')
  await button('确认保存媒体').click()
}

async function endLookUp() {
  await button('刷新并核对这项媒体').click()
  await tick('已核对目录中的保存结果')
  await button('结束目录核对').click()
  await expect.element(button('新增媒体')).toBeEnabled()
}

/** A retry is refused where the first save has arrived. */
async function retryOrLookUp() {
  await button('重试原保存').click()
  const isSaved = () => dialog.getByText('媒体资源已保存').query() !== null
  const isRefused = () => dialog.getByText('内容已被更新').query() !== null
  await expect.poll(() => isSaved() || isRefused()).toBe(true)
  if (isRefused()) await endLookUp()
}

/** Presses it, unless the page has found out by itself that the write has arrived. */
async function pressUnless(outcome: string, name: string) {
  const isSettled = () => dialog.getByText(outcome).query() !== null
  await expect.poll(() => isSettled() || button(name).query()?.matches(':enabled')).toBe(true)
  if (!isSettled()) await button(name).click()
  await expect.poll(isSettled).toBe(true)
}

playLostWrites({
  'a new price, with the rest of the medium': {
    write: `POST ${ADMIN}/resources/:id/markup`,
    as: 'platform',
    page: () => <OfficialMediaAdminPage />,
    async act() {
      await button('编辑').click()
      await field('固定差价（元）').fill('30')
      await field('媒体说明').fill('周末不发')
      await save()
    },
    next: () => pressUnless('媒体资源已保存', '确认保存媒体'),
    stored: ({ store }) => [...store.officialMedia.catalogue.values()].at(-1),
    becomes: expect.objectContaining({ markupCents: 3000, remark: '周末不发', version: 3 }),
  },
  'the text of a medium': {
    write: `PATCH ${ADMIN}/resources/:id`,
    as: 'platform',
    page: () => <OfficialMediaAdminPage />,
    async act() {
      await button('编辑').click()
      await field('媒体说明').fill('周末不发')
      await save()
    },
    next: retryOrLookUp,
    stored: ({ store }) => [...store.officialMedia.catalogue.values()].at(-1),
    becomes: expect.objectContaining({ remark: '周末不发', version: 2 }),
  },
  'a new name, looked up in place of a retry': {
    write: `PATCH ${ADMIN}/resources/:id`,
    as: 'platform',
    page: () => <OfficialMediaAdminPage />,
    async act() {
      await button('编辑').click()
      await field('媒体名称').fill('湖畔晚报')
      await save()
    },
    async next() {
      await endLookUp()
      // Under its new name the medium isn't there: what was typed is offered again.
      if (dialog.query()) await save()
    },
    stored: ({ store }) =>
      [...store.officialMedia.catalogue.values()].filter(({ name }) => name === '湖畔晚报').length,
    becomes: 1,
  },
  'a new medium': {
    write: `POST ${ADMIN}/resources`,
    as: 'platform',
    page: () => <OfficialMediaAdminPage />,
    async act() {
      await button('新增媒体').click()
      await field('媒体名称').fill('湖畔晚报')
      await field('价格（元）').fill('12.5')
      await save()
    },
    async next() {
      await endLookUp()
      // What isn't there is offered again as it was typed.
      if (dialog.query()) await save()
    },
    stored: ({ store }) =>
      [...store.officialMedia.catalogue.values()]
        .filter(({ name }) => name === '湖畔晚报')
        .map(({ purchaseCents }) => purchaseCents),
    becomes: [1250],
  },
})
