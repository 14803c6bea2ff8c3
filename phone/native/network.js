/**
 * Replaces WebSocket, FormData and fetch of Node.js by those that run on phones. Their native side is mocked, and uses
 * the sockets of Node.js.
 */
const http = require('node:http');

const { DeviceEventEmitter, NativeModules } = require('react-native');
const Socket = require('ws');

const { modules, SharedObject } = globalThis.expo;

globalThis.WebSocket = require('react-native/Libraries/WebSocket/WebSocket').default;
globalThis.FormData = require('react-native/Libraries/Network/FormData').default;
jest.requireActual('expo/src/winter/FormData').installFormDataPatch(FormData);

const sockets = new Map();
Object.assign(NativeModules.WebSocketModule, {
  connect(url, protocols, _options, id) {
    const emit = (event, data) => DeviceEventEmitter.emit(`websocket${event}`, { id, ...data });
    const socket = new Socket(url, protocols ?? [])
      .on('open', () => emit('Open', { protocol: socket.protocol }))
      .on('message', (data, binary) =>
        emit('Message', {
          type: binary ? 'binary' : 'text',
          data: Buffer.from(data).toString(binary ? 'base64' : 'utf8'),
        }),
      )
      .on('close', code => emit('Closed', { code }))
      .on('error', ({ message }) => emit('Failed', { message }));
    sockets.set(id, socket);
  },
  send: (text, id) => sockets.get(id).send(text),
  sendBinary: (base64, id) => sockets.get(id).send(Buffer.from(base64, 'base64')),
  close: (_code, _reason, id) => sockets.get(id).close(),
});

modules.ExpoFetchModule = {
  NativeResponse: class extends SharedObject {
    get status() {
      return this.incomingMessage.statusCode;
    }
    get _rawHeaders() {
      return Object.entries(this.incomingMessage.headers);
    }
    async arrayBuffer() {
      return Uint8Array.from(Buffer.concat(await this.incomingMessage.toArray())).buffer;
    }
    async text() {
      return Buffer.concat(await this.incomingMessage.toArray()).toString();
    }
  },
  NativeRequest: class {
    constructor(response) {
      this.response = response;
    }
    async start(url, { method, headers }, body) {
      this.response.incomingMessage = await new Promise((resolve, reject) => {
        this.request = http.request(url, { method, headers: Object.fromEntries(headers) }, resolve);
        this.request.on('error', reject).end(body);
      });
    }
    cancel() {
      this.request?.destroy();
    }
  },
};
