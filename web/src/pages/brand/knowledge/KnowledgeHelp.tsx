import { Card } from '../../../ui/layout/Card.tsx'

export function KnowledgeHelp() {
  return (
    <Card padded title="使用说明">
      <ol className="soft dense grid gap-1">
        <li>1. 品牌知识库用于存储产品的深度信息，AI生成内容时会自动参考这些知识</li>
        <li>
          2. 建议添加：<b>产品特性</b>（技术参数、功能亮点）、<b>核心优势</b>（与竞品的差异化）、
          <b>使用场景</b>（客户案例、应用场景）
        </li>
        <li>3. 知识条目越具体，AI生成的内容越精准。例如“续航 18 小时”好过“续航很长”</li>
        <li>4. AI不会原文照搬知识库内容，而是将关键信息自然融入文章的论述中</li>
        <li>5. 来源字段可填写信息出处，AI会在引用时标注来源增加可信度</li>
        <li>6. 支持从网页导入：粘贴产品页、新闻稿等网址，自动提取内容</li>
        <li>7. 支持从文档导入：上传 .docx、.pdf、.pptx、.txt、.md 文件，自动提取文本和图片内容</li>
      </ol>
    </Card>
  )
}
