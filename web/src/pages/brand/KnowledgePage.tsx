export { PlaceholderPage as KnowledgePage } from '../PlaceholderPage.tsx'
