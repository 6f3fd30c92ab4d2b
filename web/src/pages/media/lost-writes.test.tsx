import { drawPicture } from '../../../../service/support/pictures/pictures.ts'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { button, field, see } from '../../features/testing/page-steps.tsx'
import { AlbumPage } from './AlbumPage.tsx'
import { DouyinShareSettingsPage } from './DouyinShareSettingsPage.tsx'
import { pick } from './testing.tsx'
import { VideoLibraryPage } from './VideoLibraryPage.tsx'

const pickPicture = () => pick([new File([drawPicture(1)], '门店.png', { lastModified: 1 })])

const description = field('图片描述')
const describePicture = async (text: string) => {
  if (!description.query()) await button('素材信息：产品图 2').click()
  await description.fill(text)
  await button('确认并保存').click()
}

const title = field('视频标题')
const renameVideo = async (text: string) => {
  if (!title.query()) await button('编辑').click()
  await title.fill(text)
  await button('保存修改').click()
}

const saveClientKey = async (key: string) => {
  await field('Client Key（应用唯一标识）').fill(key)
  await button('保存配置').click()
}

/** A dialog closes once its save was found; otherwise it says that the outcome is open. */
const OUTCOME = /可能已经生效|已保存|已更新/u
const readOutcome = async () => {
  await see(OUTCOME)
  if (button('知道了').query()) await button('知道了').click()
}

playLostWrites({
  'an upload, and the same files picked again': {
    write: 'POST /api/album/upload',
    as: 'user',
    page: () => <AlbumPage />,
    given: ({ store }) => store.albumImages.clear(),
    act: pickPicture,
    async next() {
      await button('知道了').click()
      await pickPicture()
      await see('全部 · 1 张图片')
    },
    stored: ({ store }) => [...store.albumImages.values()].map(({ name }) => name),
    becomes: ['门店.png'],
  },

  'the facts of a picture': {
    write: 'POST /api/album/batch/material',
    as: 'user',
    page: () => <AlbumPage />,
    act: () => describePicture('门店'),
    async next() {
      await readOutcome()
      await describePicture('杭州门店')
    },
    stored: ({ store }) =>
      [...store.albumImages.values()].find(({ name }) => name === '产品图 2')?.description,
    becomes: '杭州门店',
  },

  'the title of a video': {
    write: 'PATCH /api/videos/:id',
    as: 'user',
    page: () => <VideoLibraryPage />,
    act: () => renameVideo('开放日'),
    async next() {
      await readOutcome()
      await renameVideo('开放日回顾')
    },
    stored: ({ store }) =>
      [...store.videos.values()].filter((video) => video.title.startsWith('开放日')).at(-1)?.title,
    becomes: '开放日回顾',
  },

  'settings of which a part is never shown': {
    write: 'PUT /api/settings/douyin-share',
    as: 'platform',
    page: () => <DouyinShareSettingsPage />,
    async act() {
      await field('Client Secret（应用密钥）').fill('the-secret')
      await saveClientKey('aw1')
    },
    async next() {
      await see(OUTCOME)
      await saveClientKey('aw2')
    },
    stored: ({ store: { douyinApp } }) => [douyinApp.clientKey, douyinApp.clientSecret],
    becomes: ['aw2', 'the-secret'],
  },
})
