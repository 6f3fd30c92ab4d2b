export { PlaceholderPage as BrandEvaluationListPage } from '../PlaceholderPage.tsx'
