import { useSyncExternalStore } from 'react'
import { MerchantGuideCard } from '../../features/merchant-guide/MerchantGuideCard.tsx'
import { isDesktopMode } from '../../session/runtime-mode.ts'
import { getSessionUser, onSessionChange } from '../../session/session-store.ts'
import { Icon } from '../../ui/Icon.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { CLIENT_GUIDE_SECTIONS } from './guide/client-guide.ts'
import { GuideSectionCard } from './guide/GuideSectionCard.tsx'
import { WEB_GUIDE_SECTIONS } from './guide/web-guide.ts'
import { HintList } from './HintList.tsx'

const WEB_GUIDE = {
  title: '网页端使用教程',
  description: '按网页端菜单整理基础配置、内容生成、官网管理、VYR 监控和 AI 引用源的操作步骤。',
  duty: '网页端负责资料、内容、官网和监控',
  sections: WEB_GUIDE_SECTIONS,
  order: [
    '先建立关键词、品牌知识库和企业相册。',
    '创建生文指令，生成并校对文章。',
    '把 VYR 监控提问词提交到桌面端。',
    '查看监控结果、竞品和 AI 引用源。',
  ],
}

const CLIENT_GUIDE = {
  title: '客户端使用教程',
  description: '按客户端菜单整理账号授权、文章同步、托管发布、VYR 本机执行和发布记录的操作步骤。',
  duty: '客户端负责授权和发布',
  sections: CLIENT_GUIDE_SECTIONS,
  order: [
    '核对已关联的文章库和已确认的文章。',
    '在账号授权中绑定发布平台账号。',
    '核对监控来源，并登录 AI 引擎。',
    '执行发布任务或 VYR 提问词任务。',
  ],
}

function readsClientGuide(): boolean {
  const user = getSessionUser()
  return user ? user.role === 'client' : isDesktopMode()
}

/** The manual, below the checklist of how far the account has come. */
export default function UserGuidePage() {
  const isClient = useSyncExternalStore(onSessionChange, readsClientGuide)
  const { title, description, duty, sections, order } = isClient ? CLIENT_GUIDE : WEB_GUIDE
  return (
    <>
      <PageHeader title={title} description={description} />
      <MerchantGuideCard />
      <Card>
        <ul className="vyr-figures">
          {sections.slice(0, 4).map((section) => (
            <li key={section.id} className="px-5 py-3">
              <b>
                <Icon name={section.icon} /> {section.title}
              </b>
              <p className="muted cap line-clamp-2">{section.menu}</p>
            </li>
          ))}
        </ul>
      </Card>
      <Card padded title="功能目录" description={duty}>
        <nav aria-label="功能目录" className="flex flex-wrap gap-2">
          {sections.map(({ id, icon, menu }) => (
            <a key={id} className="vyr-btn-secondary is-s" href={`#${id}`}>
              <Icon name={icon} /> {menu}
            </a>
          ))}
        </nav>
      </Card>
      {sections.map((section) => (
        <GuideSectionCard key={section.id} section={section} clientOnly={isClient} />
      ))}
      <Card padded title="推荐使用顺序">
        <HintList hints={order} />
      </Card>
    </>
  )
}
