import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  cardText,
  commandText,
  openEditorFromList,
  queryAsCommand,
  formText,
  openProgramList,
  confirmAlert,
  queryText,
  sendReply,
  samples,
  saveProgram,
  sendReport,
  summerEnd,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { type KindName, kinds } from './kinds';
import { supplyFamily } from '../deviceFamily';

setUpProgramTests();

test.each(Object.keys(samples) as KindName[])(
  '%s: a stored program has the right card and form, and each command has the right text',
  name => {
    const sample = samples[name];
    const isPower = kinds[name].family === supplyFamily;
    const list = openProgramList(name, [sample.row]);
    const program = list.programs[0]!;
    expect(list.openingCalls).toEqual([
      subscribeCall,
      sample.read,
      ...(name === 'regulatorSequences' ? [queryText('rAiTotal')] : []),
    ]);
    expect(cardText(list)).toBe(sample.card);

    list.addProgram();
    const adding = openEditorFromList(list);
    adding.curve?.addSegment();
    if (adding.state.program.stopTime) adding.updateProgram({ stopTime: summerEnd });
    adding.save();
    expect(takeProgramCalls()).toEqual([queryAsCommand(sample.read)]);
    sendReport([[kinds[name].type], sample.row]);
    expect(takeProgramCalls()).toEqual([commandText(sample.write, sample.fresh)]);
    adding.unmount();
    discardBrokerCalls();

    list.toggleProgram(program);
    expect(takeProgramCalls()).toEqual([commandText(sample.write, sample.switched)]);
    list.removeProgram(program);
    confirmAlert();
    expect(takeProgramCalls()).toEqual(sample.deleted);
    list.askToStartProgram(program);
    if (alerts.length) confirmAlert();
    expect(takeProgramCalls()).toEqual(sample.executed);
    expect(list.navigation.closeCount).toBe(isPower && sample.executed.length ? 1 : 0);

    list.openEditor(program);
    const editor = openEditorFromList(list);
    list.unmount();
    expect(takeProgramCalls()).toEqual(sample.closing);
    expect(formText(editor)).toBe(sample.form);
    saveProgram(editor);
    expect(takeProgramCalls()).toEqual([queryAsCommand(sample.read), commandText(sample.write, sample.saved)]);
    sendReply(sample.write, kinds[name].type, 3, 0);
    vi.advanceTimersByTime(100);
    expect(takeProgramCalls()).toEqual([sample.read, ...(isPower ? [commandText('rAiTotal')] : [])]);
    expect(editor.navigation.closeCount).toBe(1);
  },
);
