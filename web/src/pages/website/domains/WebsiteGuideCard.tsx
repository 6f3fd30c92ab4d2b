import { Card } from '../../../ui/layout/Card.tsx'

const STEPS = [
  [
    '选模板并生成初稿',
    '：在「AI设计与排版」中免费预览 5 套行业模板与 6 款主题配色，基于品牌资料一键生成官网草稿。',
  ],
  [
    '维护多媒体与产品内容',
    '：在企业简介、产品管理、Banner 轮播、企业风采、视频展示中随时补充素材，并可在设计工作台锁定栏目展示顺序。',
  ],
  [
    '零算力改版与发布',
    '：已生成的官网支持 0 算力随时切换模板、配色与文案，保存后通过「统一预览与发布」免费同步到线上。',
  ],
  [
    '开通独立访问地址',
    '：可直接开通平台二级子域名（自动配置 HTTPS），也可解析并提交绑定自有独立域名。',
  ],
  [
    '持续生文与收录监控',
    '：通过「定时生文」定期更新行业资讯，配合「网站推广」与「访问统计」追踪搜索引擎及 AI 爬虫抓取表现。',
  ],
] as const

export function WebsiteGuideCard() {
  return (
    <Card padded title="使用流程指南">
      <ol className="dense grid gap-2">
        {STEPS.map(([lead, text], index) => (
          <li key={lead}>
            {index + 1}. <b>{lead}</b>
            <span className="soft">{text}</span>
          </li>
        ))}
      </ol>
    </Card>
  )
}
