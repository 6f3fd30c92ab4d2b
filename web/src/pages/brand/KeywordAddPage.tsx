export { PlaceholderPage as KeywordAddPage } from '../PlaceholderPage.tsx'
