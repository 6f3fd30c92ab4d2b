import { useState } from 'react'
import { Button } from '../../ui/controls/Button.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { Rings } from '../branding/Rings.tsx'
import { useStudioBrand } from './studio-brand.ts'
import { StudioBrand } from './StudioBrand.tsx'
import { StudioLoginModal } from './StudioLoginModal.tsx'
import { ThemeButton } from '../branding/ThemeButton.tsx'

const STUDIO_FEATURES = [
  {
    icon: 'image',
    title: '模板化图文创作',
    text: '支持科普图与多宫格排字版式，输入主题与要点即可合成原创图文卡片。',
  },
  {
    icon: 'layers',
    title: '原创作品库管理',
    text: '按模板与状态整理个人图文作品，随时预览高清成品与创作记录。',
  },
  {
    icon: 'qr-code',
    title: '自主编辑与抖音发布',
    text: '自由编辑标题、话题标签与配图顺序，手机抖音扫码跳转发布页确认发表。',
  },
] as const

/** What the studio is, for visitors who haven't signed in. */
export function StudioLanding() {
  const { logoUrl, name } = useStudioBrand()
  const [signingIn, setSigningIn] = useState(false)
  const openSignIn = () => setSigningIn(true)
  return (
    <>
      <div className="studio-shell studio-landing" inert={signingIn}>
        <header className="studio-header">
          <div className="studio-header-inner">
            <StudioBrand logoUrl={logoUrl} name={name} />
            <div className="studio-actions">
              <ThemeButton short className="studio-icon-btn" />
              <Button onClick={openSignIn}>登录开始创作</Button>
            </div>
          </div>
        </header>
        <main>
          <section className="studio-hero">
            <Rings />
            <span className="studio-hero-badge">
              <Icon name="sparkles" size={14} /> 原创图文排版与分享工具
            </span>
            <h1>{name} · 图文创作台</h1>
            <p>
              面向内容创作者的在线图文排版与原创内容工具：选择科普图或四宫格模板，输入日常主题与要点，自动生成图文卡片并通过手机抖音扫码自主确认发布。
            </p>
            <Button kind="primary" large onClick={openSignIn}>
              登录开始创作 <Icon name="arrow-right" />
            </Button>
          </section>
          <section className="studio-features" aria-label="核心创作能力">
            {STUDIO_FEATURES.map(({ icon, title, text }) => (
              <article key={icon} className="studio-feature-card">
                <Icon name={icon} size={20} />
                <h2>{title}</h2>
                <p>{text}</p>
              </article>
            ))}
          </section>
        </main>
      </div>
      {signingIn && (
        <StudioLoginModal brandName={name} logoUrl={logoUrl} onClose={() => setSigningIn(false)} />
      )}
    </>
  )
}
