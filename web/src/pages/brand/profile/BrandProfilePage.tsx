import { Link } from 'react-router'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { BrandSettingsPanel } from './BrandSettingsPanel.tsx'

export function BrandProfilePage() {
  return (
    <>
      <PageHeader
        title="品牌与联系方式"
        description="统一维护企业品牌画像、Logo 与公开联系方式；修改保存后自动同步更新已发布 AI 官网"
        actions={
          <>
            <Link className="vyr-btn-secondary" to="/brand-knowledge">
              品牌知识库
            </Link>
            <Link className="vyr-btn-secondary" to="/website">
              AI 官网
            </Link>
          </>
        }
      />
      <BrandSettingsPanel />
    </>
  )
}
