export function makeChartPage(): void;
