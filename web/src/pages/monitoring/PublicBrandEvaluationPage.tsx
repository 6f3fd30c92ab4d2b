export { PlaceholderPage as PublicBrandEvaluationPage } from '../PlaceholderPage.tsx'
