/** The tracks on the USB stick of a simulated speaker. */

const titles = [
  'Morning train',
  '茉莉花',
  'Paper boats',
  'Late harvest',
  '夜航船',
  'Blue hour',
  '渔舟唱晚',
  'The long way home over the northern hills (live)',
  'Tide',
  '春江花月夜',
  'Lanterns',
  '雨打芭蕉',
];

/** Creates tracks with unique names. Their ids start at 1. */
export const createTracks = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    // If there are more tracks than titles, the titles repeat with a number.
    const round = Math.floor(i / titles.length);
    return { id: i + 1, name: titles[i % titles.length]! + (round ? ` ${round + 1}` : '') };
  });

/**
 * Returns the id of the track that is `offset` positions after the track `id`. The first track follows the last one.
 */
export const getTrackIdAtOffset = (id: number, offset: number, count: number) =>
  ((id - 1 + offset + count) % count) + 1;
