/** Where the application finds its own files on the computer, and keeps its data. */
import { join, resolve } from 'node:path';
import {
  PACKED_FFMPEG_ARGUMENT,
  RESOURCES_FOLDER_ARGUMENT,
  RUN_FOLDER_ARGUMENT,
  SOUNDS_FOLDER_ARGUMENT,
} from '../../protocol/captureProtocol.ts';
import { dataFolderParent } from './computer/desktopFacts.ts';
import { packedFfmpegPath } from '../shared/processes/appFfmpeg.ts';
import type { ComputerFacts } from './runtime/desktopRuntime.ts';

export type Places = {
  readonly dataFolder: string;
  /** Shared by the capture and the finishing process. */
  readonly runFolder: string;
  readonly screensFolder: string;
  readonly manifestFile: string;
  readonly captureProcess: string;
  readonly captureArguments: readonly string[];
  readonly finishProcess: string;
  /** Given to both processes. */
  readonly ffmpegArguments: readonly string[];
};

/** Read by development runs only. */
const DATA_FOLDER_ARGUMENT = '--data-folder=';

/** `programsFolder` holds all built programs, and the screens' pages in a folder of their own. */
export function placesOf(
  computer: ComputerFacts,
  applicationName: string,
  programsFolder: string,
): Places {
  const { platform, environment, isInstalled } = computer;
  const { applicationFolder } = computer;
  // An installed application takes the resources folder that the computer reports; a development
  // run reads the same things from the application's own folder.
  const resourcesFolder = isInstalled ? computer.resourcesFolder : applicationFolder;
  const parent = dataFolderParent(
    platform,
    environment['LOCALAPPDATA'],
    computer.applicationDataFolder,
  );
  // For an installed application the left side is null, so a data folder on the command line has
  // no effect there. In a development run, `--data-folder=/tmp/a` makes this /tmp/a, without the
  // application's name added, and the run folder /tmp/a/capture.
  const dataFolder =
    (isInstalled ? null : dataFolderGiven(computer)) ?? join(parent, applicationName);
  const runFolder = join(dataFolder, 'capture');
  // A development run gets the resources folder alone, with no path of a packed ffmpeg.
  const ffmpegArguments = [
    RESOURCES_FOLDER_ARGUMENT + resourcesFolder,
    ...(isInstalled ? [PACKED_FFMPEG_ARGUMENT + packedFfmpegPath(platform, resourcesFolder)] : []),
  ];
  // The capture's arguments are complete, with the run folder among them. The finishing process
  // has no such list: whoever starts it must put the run folder before `ffmpegArguments`, as
  // createFinishing does.
  return {
    dataFolder,
    runFolder,
    screensFolder: join(programsFolder, 'screens'),
    manifestFile: join(applicationFolder, 'package.json'),
    captureProcess: join(programsFolder, 'capture.js'),
    captureArguments: [
      RUN_FOLDER_ARGUMENT + runFolder,
      ...ffmpegArguments,
      SOUNDS_FOLDER_ARGUMENT + join(resourcesFolder, 'sounds'),
    ],
    finishProcess: join(programsFolder, 'finish.js'),
    ffmpegArguments,
  };
}

function dataFolderGiven({ commandLine }: ComputerFacts): string | null {
  // The path must stand in the same argument, right after the equals sign. The first match wins,
  // and a relative path is resolved against the working directory.
  const given = commandLine.find((argument) => argument.startsWith(DATA_FOLDER_ARGUMENT));
  return given === undefined ? null : resolve(given.slice(DATA_FOLDER_ARGUMENT.length));
}
