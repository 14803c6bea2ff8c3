/** The music on a speaker's USB stick. */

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

/** Ids count from 1, and no two names are the same. */
export const createTracks = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const round = Math.floor(i / titles.length);
    return { id: i + 1, name: titles[i % titles.length]! + (round ? ` ${round + 1}` : '') };
  });

/** The id that lies so many tracks on, round the end of the list. */
export const skipTracks = (id: number, offset: number, count: number) => ((id - 1 + offset + count) % count) + 1;
