export { PlaceholderPage as BrandEvaluationDetailPage } from '../PlaceholderPage.tsx'
