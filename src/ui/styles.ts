import { contentStyles } from './styles/content';
import { controlStyles } from './styles/controls';
import { shellStyles } from './styles/shell';
import { solutionStyles } from './styles/solution';

/** The root style sheet: one named style per element, drawn from the outdoor theme. */
export const styles = { ...shellStyles, ...contentStyles, ...controlStyles, ...solutionStyles };
