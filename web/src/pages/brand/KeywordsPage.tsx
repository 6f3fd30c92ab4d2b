export { PlaceholderPage as KeywordsPage } from '../PlaceholderPage.tsx'
