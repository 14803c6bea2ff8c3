/** The URL's hash selects what the gallery shows: `#WaveBar?dutyCycle=25` is one variant, `#WaveBar/all` shows all. */
import { useSyncExternalStore } from 'react';

import type { DemoOptions, WidgetDemo } from './createDemo';

export type ChosenOptions = Record<string, DemoOptions[string][number]>;

export interface Variant {
  /** The options that differ from their default. */
  changedOptions: ChosenOptions;
  /** All options of the widget. */
  chosenOptions: ChosenOptions;
}

function createVariant({ options }: WidgetDemo, changedOptions: ChosenOptions): Variant {
  const defaults = Object.fromEntries(Object.entries(options).map(([option, choices]) => [option, choices[0]]));
  return { changedOptions, chosenOptions: { ...defaults, ...changedOptions } };
}

/** Lists the widget with its default options, and then one variant for each other choice of each option. */
export const listVariants = (demo: WidgetDemo): Variant[] => [
  createVariant(demo, {}),
  ...Object.entries(demo.options).flatMap(([option, [_default, ...otherChoices]]) =>
    otherChoices.map(choice => createVariant(demo, { [option]: choice })),
  ),
];

export const formatDemoAddress = ({ name }: WidgetDemo, changedOptions: ChosenOptions = {}): string => {
  const query = new URLSearchParams(Object.entries(changedOptions).map(([option, choice]) => [option, String(choice)]));
  return `#${encodeURIComponent(name)}${query.size ? `?${query}` : ''}`;
};
export const formatAllVariantsAddress = (demo: WidgetDemo): string => `${formatDemoAddress(demo)}/all`;

/** Parses the URL's hash. If a name in it doesn't exist, selects the first demo or the default of the option. */
export function parseAddress(address: string, demos: readonly WidgetDemo[]) {
  const [, name = '', allSuffix, query] = /^#?([^/?]*)(\/all)?\??(.*)/.exec(address)!;
  const demo = demos.find(candidate => candidate.name === decodeURIComponent(name)) ?? demos[0]!;
  const changedOptions: ChosenOptions = {};
  for (const [option, choiceText] of new URLSearchParams(query)) {
    const choices = demo.options[option] ?? [];
    const choiceIndex = choices.findIndex(choice => String(choice) === choiceText);
    // The first choice is the default, and -1 means that the choice doesn't exist.
    if (choiceIndex > 0) changedOptions[option] = choices[choiceIndex];
  }
  return { demo, showsAll: allSuffix !== undefined, variant: createVariant(demo, changedOptions) };
}

const subscribeToAddress = (listener: () => void) => {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
};
export const useAddress = () => useSyncExternalStore(subscribeToAddress, () => window.location.hash);

/**
 * Selects what the gallery shows. Adds no entry to the browser's history, because the "back" button closes an open
 * dialog, as in the app.
 */
export const navigateTo = (address: string): void => {
  window.history.replaceState(null, '', address);
  window.dispatchEvent(new Event('hashchange'));
};
