// The HTTP proxy in front of the tunnel. Every program on this computer can reach it, so it demands a login.
package main

import (
	"context"
	"crypto/subtle"
	"encoding/base64"
	"io"
	"log"
	"net"
	"net/http"
	"net/http/httputil"
	"time"
)

const (
	headLimit = 30 * time.Second
	idleLimit = 90 * time.Second
	// How long one side of a connection may go on after the other has ended.
	lingerLimit = 30 * time.Second
	copyBytes   = 64 << 10
)

type dialer func(ctx context.Context, network, target string) (net.Conn, error)

func serveProxy(listener net.Listener, user, password string, dial dialer) error {
	expected := []byte("Basic " + base64.StdEncoding.EncodeToString([]byte(user+":"+password)))
	silence := log.New(io.Discard, "", 0) // the library's messages name the sites
	plain := &httputil.ReverseProxy{
		Director:      addNothing,
		Transport:     &http.Transport{DialContext: dial, DisableCompression: true, IdleConnTimeout: idleLimit, MaxIdleConnsPerHost: 6},
		FlushInterval: -1,
		ErrorLog:      silence,
		// An error page of ours would pass for the site's own; a closed connection is a failed load.
		ErrorHandler: func(http.ResponseWriter, *http.Request, error) { panic(http.ErrAbortHandler) },
	}
	answer := func(response http.ResponseWriter, request *http.Request) {
		switch {
		case subtle.ConstantTimeCompare([]byte(request.Header.Get("Proxy-Authorization")), expected) != 1:
			response.Header().Set("Proxy-Authenticate", `Basic realm="Halvana"`)
			response.WriteHeader(http.StatusProxyAuthRequired)
		case request.Method == http.MethodConnect:
			connect(response, request, dial)
		case request.URL.Scheme == "http":
			response.Header()["Content-Type"] = nil // or it would be guessed where the site names none
			plain.ServeHTTP(response, request)
		default:
			response.WriteHeader(http.StatusBadRequest)
		}
	}
	server := http.Server{Handler: http.HandlerFunc(answer), ReadHeaderTimeout: headLimit, ErrorLog: silence}
	return server.Serve(listener)
}

// Keeps the library from naming this computer's address, and itself.
func addNothing(request *http.Request) {
	request.Header["X-Forwarded-For"] = nil
	request.Header.Set("User-Agent", request.Header.Get("User-Agent"))
}

func connect(response http.ResponseWriter, request *http.Request, dial dialer) {
	remote, err := dial(request.Context(), "tcp", request.Host)
	if err != nil {
		response.WriteHeader(http.StatusBadGateway)
		return
	}
	defer remote.Close()
	client, buffered, err := response.(http.Hijacker).Hijack()
	if err != nil {
		return
	}
	defer client.Close()
	io.WriteString(client, "HTTP/1.1 200 Connection Established\r\n\r\n")
	io.CopyN(remote, buffered, int64(buffered.Reader.Buffered()))

	sent := make(chan struct{})
	go func() {
		carry(remote, client)
		close(sent)
	}()
	carry(client, remote)
	<-sent
}

func carry(to, from net.Conn) {
	// As a plain writer: a socket would copy by itself, in small pieces.
	if _, err := io.CopyBuffer(struct{ io.Writer }{to}, from, make([]byte, copyBytes)); err != nil {
		to.Close()
		from.Close()
		return
	}
	to.(interface{ CloseWrite() error }).CloseWrite()
	to.SetReadDeadline(time.Now().Add(lingerLimit))
}
