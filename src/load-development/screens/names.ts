export const shownTime = (time: string): string => new Date(time).toLocaleString();
